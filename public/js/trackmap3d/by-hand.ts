// The map lies open to whoever looks at it in a browser, and to tests and measurements, which drive it by hand.

import { applySettings } from "./settings";
import type { Stage } from "./stage";
import type { Film, TrackMap, World } from "./track-map";

interface Controls extends Film {
  tick(dt: number): void;
  /** Takes the size that its element has by now. */
  resize(): void;
}

const PICTURE_S = 1 / 60;

export function layOpen(
  map: TrackMap,
  world: World,
  { tick, resize, pause, resume, pictures }: Controls,
): void {
  const { cam, zoom, view, track, stage, cars } = world;
  const counted = { pictures: 0, at: performance.now() };
  const take = () => {
    pause();
    resize();
  };
  const hook = {
    cam,
    scene: stage.scene,
    camera: stage.camera,
    track,
    view,
    visuals: cars.visuals,
    renderer: stage.renderer,
    composer: stage.composer,
    map,
    race: () => map.race,
    performance: () => world.perf,
    setFormat: map.setFormat,
    setHour: map.setHour,
    setPerformance: map.setPerformance,
    applySettings: (settings: unknown) => applySettings(map, settings),
    setZoom(factor: number) {
      view.zoomFraction = undefined;
      zoom.setZoom(factor);
    },
    zoomMin: () => zoom.zoomMin(),
    /** Since it was last asked. */
    fps() {
      const drawn = pictures();
      const now = performance.now();
      const rate = ((drawn - counted.pictures) * 1000) / Math.max(1, now - counted.at);
      counted.pictures = drawn;
      counted.at = now;
      return rate;
    },
    advance(seconds: number) {
      take();
      for (let time = 0; time < seconds; time += PICTURE_S) tick(PICTURE_S);
      const start = performance.now();
      stage.render();
      return performance.now() - start;
    },
    resume,
    measure(frames?: number) {
      take();
      return measurePictures(stage, tick, frames);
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
    tick(PICTURE_S);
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
