// The map itself, whatever page it is on and whoever drives: one picture after the other of the race on its circuit.

import { createSky } from "../scene/sky";
import { createStage, type Stage } from "../scene/stage";
import { Director } from "./camera";
import { CarVisuals } from "./car-visuals";
import { planLand } from "./land";
import type { RaceSource } from "./race-car";
import { buildScenery, type VenueLayers } from "./scenery";
import { applySettings } from "./settings";
import { Tags } from "./tags";
import type { TrackModel } from "./track";
import {
  createView,
  FORMATS,
  type MapView,
  PERFORMANCE,
  type PerformanceLevel,
  type PerformanceName,
  type Shape,
} from "./view";

export interface MapParts {
  viewport: HTMLElement;
  track: TrackModel;
  layers: VenueLayers;
  race: RaceSource;
  performance: PerformanceName;
  /** Pages that are photographed need the picture after it was shown. */
  keepsPicture?: boolean;
}

export interface TrackMap {
  race: RaceSource;
  readonly cam: Director;
  readonly view: MapView;
  readonly track: TrackModel;
  readonly stage: Stage;
  /** A replay's, or that of the test page. */
  clock: { playing: boolean; speed: number };
  /** The region shows the map. */
  isInRegion: boolean;
  setFormat(shape: string): void;
  setHour(hour: number): void;
  setPerformance(level: string): void;
  /** From the start again. */
  replaceRace(race: RaceSource): void;
  show(shown: boolean): void;
  showTurns(shown: boolean): void;
  /** The next picture shows every car at once where it is by then. */
  startAfresh(): void;
}

const SIM_DT = 1 / 120;
const LONGEST_TICK_S = 0.05;
/** Nobody drew for so long: the cars have gone on meanwhile. */
const PAUSE_S = 0.5;
const SHADOWS_WITHIN_M = 700;
/** Hours. Smaller steps of the light would not be seen. */
const HOUR_STEP = 0.02;

export async function createTrackMap(parts: MapParts): Promise<TrackMap> {
  const { viewport, track, layers, keepsPicture } = parts;
  let level = PERFORMANCE[parts.performance] as (typeof PERFORMANCE)[PerformanceName];
  const element = viewport.querySelector<HTMLElement>("#stage")!;
  // Whatever is painted after the graphics card has begun to work would wait for it.
  const land = await planLand(track, layers);
  const stage = createStage(element, { pixelRatio: level.ratio, keepsPicture });
  const sky = createSky(stage, level.shadowMap);
  const scenery = await buildScenery(stage.scene, track, layers, land);
  const view = createView();
  const cam = new Director(stage, track, view);
  const cars = new CarVisuals(stage.scene, track, view);
  const tags = new Tags(viewport.querySelector("#labels")!, stage, track, view);

  let accumulator = 0;
  let pixelsPerMetre = 1;
  let last = performance.now();
  let lastDraw = 0;
  let drawn = 0;
  /** Somebody drives the map from outside, picture by picture. */
  let manual = false;

  const map: TrackMap = {
    race: parts.race,
    clock: { playing: true, speed: 1 },
    isInRegion: true,
    cam,
    view,
    track,
    stage,
    setFormat(shape) {
      view.format = FORMATS.includes(shape as Shape) ? (shape as Shape) : "16:9";
      viewport.dataset["ratio"] = view.format;
      resize();
      cam.keepZoom();
    },
    setHour(hour) {
      view.hour = ((hour % 24) + 24) % 24;
      view.day = sky.setHour(view.hour);
      view.trailGlow = 0.95 - 0.15 * view.day;
      view.trailSolid = 0.9 * view.day;
      cars.setTrailSolidity(view.trailSolid);
      scenery.setDaylight(view.day);
    },
    setPerformance(name) {
      const next = Object.hasOwn(PERFORMANCE, name) ? PERFORMANCE[name as PerformanceName] : level;
      if (next === level) return;
      level = next;
      stage.capPixelRatio(level.ratio);
      sky.setShadowMap(level.shadowMap);
    },
    replaceRace(race) {
      map.race = race;
      cars.clearTrails();
      cam.cut();
    },
    show(shown) {
      view.shown = shown;
      viewport.classList.toggle("is-hidden", !shown);
    },
    showTurns(shown) {
      scenery.labels.visible = shown;
    },
    startAfresh() {
      accumulator = 0;
      map.race.catchUp?.();
      cam.cut();
    },
  };

  function resize(): void {
    if (stage.resize()) cam.keepZoom();
  }

  function tick(dt: number): void {
    const { race, clock } = map;
    const step = clock.playing ? dt * clock.speed : 0;
    for (accumulator += step; accumulator >= SIM_DT; accumulator -= SIM_DT) race.step(SIM_DT);
    if (view.zoomAuto) cam.swingZoom(dt);
    const { timeOfDay } = race;
    if (timeOfDay !== undefined && !view.hourManual && Math.abs(timeOfDay - view.hour) > HOUR_STEP) {
      map.setHour(timeOfDay);
    }
    cars.placeCars(race, step, cam.dist, pixelsPerMetre);
    cam.updateCamera(race, Math.max(step, 0.0001));
    pixelsPerMetre = cam.groundPixelsPerMeter();
    scenery.face(cam.heading, cam.dist, pixelsPerMetre);
    sky.follow(cam.look, cam.dist, level.shadows && cam.dist < SHADOWS_WITHIN_M);
    tags.updateLabels(race, cam, dt);
  }

  function frame(time: number): void {
    requestAnimationFrame(frame);
    if (manual || (level.fps > 0 && time - lastDraw < 1000 / level.fps - 3)) return;
    if ((time - last) / 1000 > PAUSE_S) map.startAfresh();
    const dt = Math.min(LONGEST_TICK_S, Math.max(0, time - last) / 1000);
    last = lastDraw = time;
    tick(dt);
    if (!map.isInRegion || !view.shown || document.hidden) return;
    stage.render();
    drawn++;
  }

  new ResizeObserver(resize).observe(element);
  resize();
  map.setHour(view.hour);
  await sky.prepare();
  requestAnimationFrame(frame);

  layOpen(map, {
    visuals: cars.visuals,
    tick,
    take() {
      manual = true;
      resize();
    },
    release() {
      manual = false;
      last = performance.now();
    },
    performance: () => level,
    pictures: () => drawn,
  });
  return map;
}

/** How somebody drives the map from outside. */
interface Controls {
  visuals: CarVisuals["visuals"];
  tick(dt: number): void;
  /** From here on no picture comes by itself. */
  take(): void;
  release(): void;
  performance(): PerformanceLevel;
  /** Drawn so far. */
  pictures(): number;
}

/** To whoever looks at the map in a browser, and to tests. */
function layOpen(map: TrackMap, controls: Controls): void {
  const { cam, view, track, stage } = map;
  const counted = { pictures: 0, at: performance.now() };
  const hook = {
    cam,
    scene: stage.scene,
    camera: stage.camera,
    track,
    view,
    visuals: controls.visuals,
    renderer: stage.renderer,
    composer: stage.composer,
    map,
    race: () => map.race,
    performance: controls.performance,
    setFormat: map.setFormat,
    setHour: map.setHour,
    setPerformance: map.setPerformance,
    applySettings: (settings: unknown) => applySettings(map, settings),
    setZoom(factor: number) {
      view.zoomFraction = undefined;
      cam.setZoom(factor);
    },
    zoomMin: () => cam.zoomMin(),
    /** Since it was last asked. */
    fps() {
      const pictures = controls.pictures();
      const now = performance.now();
      const rate = ((pictures - counted.pictures) * 1000) / Math.max(1, now - counted.at);
      counted.pictures = pictures;
      counted.at = now;
      return rate;
    },
    advance(seconds: number) {
      controls.take();
      for (let time = 0; time < seconds; time += 1 / 60) controls.tick(1 / 60);
      const start = performance.now();
      stage.render();
      return performance.now() - start;
    },
    resume: controls.release,
    measure(frames?: number) {
      controls.take();
      return measurePictures(stage, controls.tick, frames);
    },
  };
  Object.assign(window, { __trackMap3d: hook });
}

/** What a picture costs on average, in milliseconds of the processor and of the graphics card. */
function measurePictures({ renderer, render }: Stage, tick: (dt: number) => void, frames = 120) {
  const { info } = renderer;
  const context = renderer.getContext();
  const pixel = new Uint8Array(4);
  let [cpu, draw] = [0, 0];
  info.autoReset = false;
  for (let i = 0; i < frames; i++) {
    info.reset();
    const start = performance.now();
    tick(1 / 60);
    const ticked = performance.now();
    render();
    context.finish();
    // Only now is the picture certainly done.
    context.readPixels(0, 0, 1, 1, context.RGBA, context.UNSIGNED_BYTE, pixel);
    cpu += (ticked - start) / frames;
    draw += (performance.now() - ticked) / frames;
  }
  info.autoReset = true;
  return { cpu, draw, calls: info.render.calls, triangles: info.render.triangles };
}
