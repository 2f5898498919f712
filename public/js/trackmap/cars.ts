// The cars on the map: a dot for each, with its label. Drawn anew for every picture, over a circuit that stays.

import { lastingPen } from "../common/lasting-pen";
import { wrapLap } from "../common/track-outline";
import { clamp } from "../scene/numbers";
import { arrangeLabels, type LabelledDot, labelShape, type Moment, type Picture } from "./label-places";
import { labelOf, labelSize, paintLabel } from "./labels";
import { pctAhead } from "./motion";
import { measureRoad, type RoadPlaces } from "./road-places";
import { type CarSlot, state } from "./state";
import { pctToPathPct, screenMatrix, screenPtAt } from "./track";

/** The picture's width at which one unit is one pixel. */
const BASE_W = 800;
/** How far labels look ahead. */
const MOMENTS = [
  ["now", 0],
  ["soon", 1500],
  ["later", 4000],
] as const;
/** Of one car behind the other, and pictures from one look at all of them to the next. */
const FIGHT_MS = { begins: 900, over: 1400 };
const FIGHTS_EVERY = 20;
/** These keep their labels in a bunch: the camera's car, the leader, and the first ones who fight. */
const MOST_IMPORTANT = 7;
const MOST_IMPORTANT_IF_SMALL = 4;
/** A map is small where its labels have to be enlarged by more than this. */
const SMALL_FROM = 1.5;
const UNIMPORTANT = 100;
/** Screen pixels for each one of the page below which nobody can read the labels any more, and how much larger they get. */
const READABLE = 0.9;
const MOST_ENLARGED = 3;
/** Nearly that of the drawn band, for a picture 800 pixels wide. */
const ROAD_HALF_WIDTH = 5;
/** Radii of the dots, and how far the light edge reaches beyond them. The camera's car has a broad one. In pixels of that picture. */
const DOT = { radius: 9.6, edge: 0.75 };
const CAMERA_DOT = { radius: 10.8, edge: 3 };
/** Between a dot and what lies around it. */
const LINE = 0.75;
/** Cars come and go at the pits. */
const FADE_MS = 200;
/** After a longer pause nothing has to fade at once. */
const LONGEST_PICTURE_MS = 100;
const EDGE = "rgb(212,211,216)";
/** Keeps light cars apart from the light circuit. */
const CONTOUR = "rgb(9 7 21 / 75%)";
const RING_GAP = "rgb(9 7 21)";

interface Mark extends LabelledDot {
  car: CarSlot;
  /** Where it is along the outline. */
  pathPct: Record<Moment, number>;
  isFighting: boolean;
  /** Of the dot, from 0 to 1. */
  presence: number;
  /** All that the label's shape and picture depend on. */
  look: string;
  picture: OffscreenCanvas | undefined;
}

const NO_LABEL = { width: 0, height: 0, places: [] };
const NOWHERE = { x: 0, y: 0 };

const canvas = document.getElementById("car-canvas") as HTMLCanvasElement;
const pen = lastingPen(canvas);
const font =
  getComputedStyle(document.documentElement).getPropertyValue("--font-label").trim() || "sans-serif";
const marks = state.cars.map(
  (car): Mark => ({
    car,
    now: NOWHERE,
    soon: NOWHERE,
    later: NOWHERE,
    pathPct: { now: 0, soon: 0, later: 0 },
    isFighting: false,
    presence: 0,
    shape: { dotRadius: 0, ...NO_LABEL },
    place: -1,
    isLeaving: false,
    opacity: 0,
    look: "",
    picture: undefined,
  }),
);
let pixelRatio = 1;
let pictures = 0;
let road: RoadPlaces | undefined;
let roadSeen = "";
let lastTs = 0;

/** The canvas has a pixel for each one on screen, also when the region is shown larger or smaller than it is drawn. */
export function resizeCanvas(): void {
  const shownWidth = window.frameElement?.getBoundingClientRect().width ?? innerWidth;
  pixelRatio = (devicePixelRatio * shownWidth) / innerWidth || 1;
  state.enlarged = clamp(READABLE / pixelRatio, 1, MOST_ENLARGED);
  canvas.width = Math.round(innerWidth * pixelRatio);
  canvas.height = Math.round(innerHeight * pixelRatio);
  pen.scale(pixelRatio, pixelRatio);
}

export function clearCars(): void {
  for (const mark of marks) mark.presence = 0;
  pen.clearRect(0, 0, innerWidth, innerHeight);
}

export function drawCars(ts: number): void {
  const matrix = state.pathPoints.length > 0 && screenMatrix();
  if (!matrix) {
    clearCars();
    return;
  }
  const elapsedMs = Math.min(LONGEST_PICTURE_MS, Math.max(0, ts - lastTs));
  lastTs = ts;
  const unit = (innerWidth / BASE_W) * state.enlarged;
  for (const mark of marks) {
    mark.presence = clamp(mark.presence + (mark.car.renderPct >= 0 ? 1 : -1) * (elapsedMs / FADE_MS));
    if (mark.car.renderPct >= 0) followCar(mark, matrix, unit);
  }
  const shown = marks.filter(({ presence }) => presence > 0);
  if (pictures % FIGHTS_EVERY === 0) findFights(shown);
  shown.sort((one, other) => rankOf(one) - rankOf(other));
  const important = shown.findIndex((mark) => rankOf(mark) >= UNIMPORTANT);
  const most = state.enlarged > SMALL_FROM ? MOST_IMPORTANT_IF_SMALL : MOST_IMPORTANT;
  const withRightOfWay = Math.min(most, important < 0 ? shown.length : important);
  arrangeLabels(shown, elapsedMs, pictureOn(matrix, unit), pictures++, withRightOfWay);

  pen.clearRect(0, 0, innerWidth, innerHeight);
  shown.reverse();
  for (const mark of shown) drawDisc(mark, edgeOf(mark, unit) + unit, CONTOUR);
  for (const [i, mark] of shown.entries()) {
    // On the grid each dot lies almost under the next: with an edge around each, nothing would be left of their colours.
    const isBuried = shown.some(
      (other, above) => above > i && distance(mark, other) < mark.shape.dotRadius / 2,
    );
    if (!isBuried) drawDisc(mark, edgeOf(mark, unit), EDGE);
    // A white car would swallow its ring.
    if (isOnCamera(mark.car)) drawDisc(mark, LINE * unit, RING_GAP);
    drawDisc(mark, isBuried ? 0 : -LINE * unit, mark.car.carColor);
  }
  for (const mark of shown) drawLabel(mark);
}

/** The camera's car lies over all others, the leader over the field, and whoever fights over those who drive alone. */
function rankOf({ car, isFighting }: Mark): number {
  if (isOnCamera(car)) return 0;
  const position = car.position > 0 ? car.position : UNIMPORTANT - 1;
  return position === 1 || isFighting ? position : UNIMPORTANT + position;
}

/** Neighbours in the running order that are also close on the road. */
function findFights(shown: readonly Mark[]): void {
  const order = shown
    .filter(({ car }) => car.position > 0)
    .sort((one, other) => one.car.position - other.car.position);
  const wasFighting = new Set(order.filter(({ isFighting }) => isFighting));
  for (const mark of shown) mark.isFighting = false;
  for (const [i, behind] of order.slice(1).entries()) {
    const ahead = order[i]!;
    const pct = wrapLap(ahead.car.renderPct - behind.car.renderPct);
    const limit = wasFighting.has(ahead) && wasFighting.has(behind) ? FIGHT_MS.over : FIGHT_MS.begins;
    if (pct < behind.car.velocityPerMs * limit) ahead.isFighting = behind.isFighting = true;
  }
}

function pictureOn(matrix: DOMMatrix, unit: number): Picture {
  const { a, d, e, f } = matrix;
  const seen = [state.trackId, a, d, e, f, innerWidth, innerHeight].join();
  if (seen !== roadSeen) {
    roadSeen = seen;
    road = measureRoad((pathPct) => screenPtAt(pathPct, matrix), ROAD_HALF_WIDTH * unit);
  }
  return {
    width: innerWidth,
    height: innerHeight,
    misleads: (dot, moment, left, top) => road!.isOther((dot as Mark).pathPct[moment], left, top, dot.shape),
  };
}

function isOnCamera(car: CarSlot): boolean {
  return car.carIdx === state.camCarIdx;
}

function followCar(mark: Mark, matrix: DOMMatrix, unit: number): void {
  const { car } = mark;
  for (const [moment, ms] of MOMENTS) {
    mark.pathPct[moment] = pctToPathPct(pctAhead(car, ms));
    mark[moment] = screenPtAt(mark.pathPct[moment], matrix);
  }

  const isCamera = isOnCamera(car);
  mark.isLookedFor = isCamera;
  const label = labelOf(car, state);
  const look = [label?.text, label?.look, car.carColor, isCamera, unit, pixelRatio].join();
  if (look === mark.look) return;
  mark.look = look;
  // Dots that grew as much as their labels would hide each other.
  const dotRadius = Math.round(((isCamera ? CAMERA_DOT : DOT).radius * unit) / Math.sqrt(state.enlarged));
  const size = label && labelSize(label, isCamera, unit);
  mark.shape = size ? labelShape(dotRadius, size, unit) : { dotRadius, ...NO_LABEL };
  mark.picture = size && paintLabel(label, size, car.carColor, font, pixelRatio);
}

function edgeOf({ car }: Mark, unit: number): number {
  return isOnCamera(car) ? Math.round(CAMERA_DOT.edge * unit) : DOT.edge * unit;
}

function drawDisc({ now, presence, shape }: Mark, beyond: number, color: string): void {
  pen.globalAlpha = presence;
  pen.beginPath();
  pen.arc(now.x, now.y, shape.dotRadius + beyond, 0, 2 * Math.PI);
  pen.fillStyle = color;
  pen.fill();
}

function drawLabel({ now, presence, picture, shape, place, opacity }: Mark): void {
  const at = shape.places[place];
  if (!picture || !at) return;
  pen.globalAlpha = presence * opacity;
  pen.drawImage(picture, now.x + at.x, now.y + at.y, shape.width, shape.height);
}

const distance = ({ now }: Mark, other: Mark) => Math.hypot(now.x - other.now.x, now.y - other.now.y);
