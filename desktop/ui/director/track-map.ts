// The circuit with its cars. The host tells where they are a few times a second, and between two answers they glide.

import type { DirectorDriver } from "../../../contract/director";
import type { TrackHazard } from "../../../contract/positions";
import type { TrackRecord } from "../../../contract/track";
import { lastingPen } from "../../../public/js/common/lasting-pen";
import { COLOURS } from "../../../public/js/common/look";
import { wrapLap } from "../../../public/js/common/track-outline";
import { sampleTrackGeometry } from "../../../public/js/track-geometry";
import { element } from "../dom";
import { hexColor } from "./console-core";

interface MapMarks {
  selected: number | null;
  onCamera: number;
  isReplay: boolean;
  hazards: TrackHazard;
}

interface Point {
  x: number;
  y: number;
}

interface MapCar {
  driver: DirectorDriver;
  /** Laps, which may pass 1 on the way over the line. */
  from: number;
  to: number;
}

const CAR_RADIUS = { smallest: 4.5, largest: 8.5 };
/** Smaller ones can't hold a number. */
const READABLE_RADIUS = 7;
const CLICK_REACH = 14;
/** Holds the ring around a hazard. */
const MARGIN = 17;
const WORTH_TURNING = 1.25;
/** The simulator runs on the same computer, and needs it more. */
const FRAME_MS = 33;
const LONGEST_GLIDE_MS = 600;
/** Farther than any car drives between two answers: it was towed, or somebody moved the replay. */
const JUMP = 0.04;

export function createTrackMap(options: { onSelect(carIdx: number): void; isVisible(): boolean }) {
  const canvas = element("canvas", { attributes: { role: "img" } });
  const pen = lastingPen(canvas);
  const colours = panelColours();
  let lap: readonly Point[] = [];
  let road: Road | undefined;
  let cars: MapCar[] = [];
  let marks: MapMarks | undefined;
  let toldAt = 0;
  let glideMs = LONGEST_GLIDE_MS;
  let drawnAt = 0;
  let isAwaitingFrame = false;

  new ResizeObserver(resize).observe(canvas);
  canvas.addEventListener("click", (event) => {
    const car = carAt(event);
    if (car) options.onSelect(car.driver.carIdx);
  });
  canvas.addEventListener("pointermove", (event) => {
    canvas.style.cursor = carAt(event) ? "pointer" : "";
  });

  /** Pixels of the page, whatever the screen's own are. */
  function resize(): void {
    const { clientWidth, clientHeight } = canvas;
    const scale = devicePixelRatio;
    canvas.width = clientWidth * scale;
    canvas.height = clientHeight * scale;
    pen.setTransform(scale, 0, 0, scale, 0, 0);
    road = lap.length > 0 && clientWidth > 0 ? layRoad(lap, clientWidth, clientHeight) : undefined;
    draw(performance.now());
  }

  function drawFrame(now: number): void {
    const isGliding = now - toldAt < glideMs;
    isAwaitingFrame = isGliding && options.isVisible();
    if (isAwaitingFrame) requestAnimationFrame(drawFrame);
    if (isGliding && now - drawnAt < FRAME_MS) return;
    drawnAt = now;
    draw(now);
  }

  function carAt({ offsetX, offsetY }: MouseEvent): MapCar | undefined {
    if (!road) return undefined;
    const distanceTo = (car: MapCar) => {
      const { x, y } = placeOf(car, performance.now());
      return Math.hypot(x - offsetX, y - offsetY);
    };
    const nearest = cars.reduce<{ car?: MapCar; distance: number }>(
      (best, car) => {
        const distance = distanceTo(car);
        return distance < best.distance ? { car, distance } : best;
      },
      { distance: CLICK_REACH },
    );
    return nearest.car;
  }

  const lapPctOf = ({ from, to }: MapCar, now: number) => glide(from, to, (now - toldAt) / glideMs);
  const placeOf = (car: MapCar, now: number) => pointAt(road!.places, lapPctOf(car, now));

  function draw(now: number): void {
    pen.clearRect(0, 0, canvas.clientWidth, canvas.clientHeight);
    if (!road || !marks) return;
    const { hazards } = marks;
    // A full grid has to find room on a small map.
    const room = (0.6 * road.length) / Math.max(cars.length, 1);
    const radius = Math.min(Math.max(room, CAR_RADIUS.smallest), CAR_RADIUS.largest);
    drawRoad(pen, road, hazards.explicitYellow);
    for (const car of cars) {
      drawCar(
        pen,
        placeOf(car, now),
        car.driver,
        radius,
        ringAround(car.driver, marks, colours),
        colours.ground,
      );
    }
    for (const { lapDistPct } of hazards.hazards) {
      if (lapDistPct >= 0) drawRing(pen, pointAt(road.places, lapDistPct), radius + 6, 3, COLOURS.caution);
    }
  }

  return {
    canvas,
    /** False when there is no outline in it. */
    show(record: TrackRecord): boolean {
      lap = sampleTrackGeometry(record)?.points ?? [];
      resize();
      return lap.length > 0;
    },
    clear(): void {
      lap = [];
      cars = [];
      resize();
    },
    update(drivers: readonly DirectorDriver[], newMarks: MapMarks): void {
      const now = performance.now();
      const before = new Map(cars.map((car) => [car.driver.carIdx, lapPctOf(car, now)]));
      const weight = ({ carIdx }: DirectorDriver) =>
        carIdx === newMarks.onCamera ? 2 : carIdx === newMarks.selected ? 1 : 0;
      cars = drivers
        .filter(({ lapDistPct }) => lapDistPct >= 0)
        // The leader lies on top of the others, and who is marked on top of him.
        .reverse()
        .sort((one, other) => weight(one) - weight(other))
        .map((driver) => ({ driver, ...way(before.get(driver.carIdx), driver.lapDistPct) }));
      marks = newMarks;
      glideMs = Math.min(Math.max(now - toldAt, FRAME_MS), LONGEST_GLIDE_MS);
      toldAt = now;
      if (!isAwaitingFrame) requestAnimationFrame(drawFrame);
      isAwaitingFrame = true;
    },
  };
}

/** The short way, also over the line. */
function way(from: number | undefined, to: number): { from: number; to: number } {
  if (from === undefined) return { from: to, to };
  const distance = wrapLap(to - from + 0.5) - 0.5;
  return Math.abs(distance) > JUMP ? { from: to, to } : { from, to: from + distance };
}

const glide = (from: number, to: number, share: number): number =>
  wrapLap(from + (to - from) * Math.min(Math.max(share, 0), 1));

interface Road {
  line: Path2D;
  /** At equal steps of the lap. */
  places: Point[];
  length: number;
}

function layRoad(lap: readonly Point[], width: number, height: number): Road {
  const roomAcross = width - 2 * MARGIN;
  const roomDown = height - 2 * MARGIN;
  const across = extent(lap.map(({ x }) => x));
  const down = extent(lap.map(({ y }) => y));
  const upright = Math.min(roomAcross / across.size, roomDown / down.size);
  const turned = Math.min(roomAcross / down.size, roomDown / across.size);
  // A long circuit in a flat panel is worth turning, since 64 cars need the room.
  const isTurned = turned > WORTH_TURNING * upright;
  const scale = isTurned ? turned : upright;
  const places = lap.map((point) => {
    const x = (point.x - across.middle) * scale;
    const y = (point.y - down.middle) * scale;
    return isTurned ? { x: width / 2 + y, y: height / 2 - x } : { x: width / 2 + x, y: height / 2 + y };
  });
  const line = new Path2D();
  for (const { x, y } of places) line.lineTo(x, y);
  line.closePath();
  const length = places.reduce((sum, { x, y }, index) => {
    const before = places.at(index - 1)!;
    return sum + Math.hypot(x - before.x, y - before.y);
  }, 0);
  return { line, places, length };
}

function extent(values: readonly number[]): { middle: number; size: number } {
  const from = Math.min(...values);
  const to = Math.max(...values);
  return { middle: (from + to) / 2, size: Math.max(to - from, 0.01) };
}

function pointAt(places: readonly Point[], lapPct: number): Point {
  const exact = wrapLap(lapPct) * places.length;
  const from = places[Math.floor(exact) % places.length]!;
  const to = places[(Math.floor(exact) + 1) % places.length]!;
  const share = exact % 1;
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

// ---- Drawing

const ROAD_COLOUR = "#4a465a";

/** Those of panel.css, whose variables no canvas knows. */
function panelColours() {
  const styles = getComputedStyle(document.documentElement);
  const colour = (name: string) => styles.getPropertyValue(`--${name}`);
  return { live: colour("connected"), replay: colour("replay-air"), ground: colour("ground") };
}
type PanelColours = ReturnType<typeof panelColours>;

function drawRoad(pen: CanvasRenderingContext2D, { line, places }: Road, isYellow: boolean): void {
  pen.lineJoin = "round";
  pen.lineWidth = 6;
  pen.strokeStyle = isYellow ? COLOURS.caution : ROAD_COLOUR;
  pen.stroke(line);
  // The start line lies across the road.
  const start = places[0]!;
  const next = places[1]!;
  const length = Math.hypot(next.x - start.x, next.y - start.y) || 1;
  const dx = ((next.y - start.y) / length) * 8;
  const dy = (-(next.x - start.x) / length) * 8;
  pen.lineWidth = 3;
  pen.strokeStyle = COLOURS.text;
  pen.beginPath();
  pen.moveTo(start.x - dx, start.y - dy);
  pen.lineTo(start.x + dx, start.y + dy);
  pen.stroke();
}

function ringAround(
  { carIdx }: DirectorDriver,
  { onCamera, selected, isReplay }: MapMarks,
  { live, replay }: PanelColours,
): string | undefined {
  if (carIdx === onCamera) return isReplay ? replay : live;
  return carIdx === selected ? "#fff" : undefined;
}

function drawRing(
  pen: CanvasRenderingContext2D,
  { x, y }: Point,
  radius: number,
  width: number,
  colour: string,
): void {
  pen.lineWidth = width;
  pen.strokeStyle = colour;
  pen.beginPath();
  pen.arc(x, y, radius, 0, 2 * Math.PI);
  pen.stroke();
}

function drawCar(
  pen: CanvasRenderingContext2D,
  { x, y }: Point,
  { carNumber, carClassColor, isInPit }: DirectorDriver,
  normalRadius: number,
  ring: string | undefined,
  ground: string,
): void {
  const radius = ring ? CAR_RADIUS.largest + 1.5 : normalRadius;
  pen.globalAlpha = isInPit && !ring ? 0.45 : 1;
  pen.fillStyle = hexColor(carClassColor);
  pen.beginPath();
  pen.arc(x, y, radius, 0, 2 * Math.PI);
  pen.fill();
  drawRing(pen, { x, y }, radius, 1.5, ground);
  if (ring) drawRing(pen, { x, y }, radius + 2.5, 3, ring);
  if (radius >= READABLE_RADIUS) {
    pen.fillStyle = isLight(carClassColor) ? ground : "#fff";
    pen.font = `700 ${carNumber.length > 2 ? 8 : 10}px "Tarvel Position", sans-serif`;
    pen.textAlign = "center";
    pen.textBaseline = "middle";
    pen.fillText(carNumber, x, y + 0.5);
  }
  pen.globalAlpha = 1;
}

/** As the eye takes it: dark numbers can be read on it. */
function isLight(color: number): boolean {
  const red = (color >> 16) & 255;
  const green = (color >> 8) & 255;
  const blue = color & 255;
  return 0.299 * red + 0.587 * green + 0.114 * blue > 120;
}
