// Draws the arrow of a car that changed place, where its number stands otherwise. The arrow goes on when its row moves between
// the list and the battle panel, and when a replay takes it up.

import { lastingPen } from "../common/lasting-pen";
import { setClass, setText } from "../common/write";
import type { MaybeClock } from "../playback-clock";
import { drawPositionChangeIcon } from "./battle-effects";
import { ARROW_BOX, rowParts } from "./dom";
import {
  type ArrowDirection,
  arrowRemainingMs,
  capturePositionArrowState,
  type LatestPosition,
  POSITION_ARROW_DURATION_MS,
  POSITION_ARROW_IN_MS,
  POSITION_ARROW_OUT_MS,
  POSITION_NUMBER_OUT_MS,
  type PositionArrowState,
  type PositionArrows,
  restorePositionArrowState,
} from "./position-arrow-logic";
import { REPLAY_DRIFT_MS } from "./row-motion";
import type { TowerRow } from "./state";

const NUMBER_SLIDE_PX = 20;
/** After the arrow. */
const NUMBER_BACK_MS = 130;
const SWIFT = "cubic-bezier(.2,.8,.3,1)";

// All by car index.
let arrows: PositionArrows = { previousPositions: new Map(), timings: new Map(), latest: new Map() };
const arrowTimers = new Map<number, ReturnType<typeof setTimeout>>();
/** The row that was last filled for a car: the one on which its arrow ends. */
const arrowRows = new Map<number, HTMLElement>();
const arrowAnimations = new WeakMap<Element, Animation>();
/** What an icon shows: drawn once for each direction, started once for each arrow. */
const drawnDirection = new WeakMap<Element, ArrowDirection>();
const startedAnchor = new WeakMap<Element, number>();

/** Fills a row and starts, continues or ends the arrow of its car. */
export function doUpdateAndArrow(
  row: HTMLElement,
  carIdx: number,
  record: TowerRow,
  updateRow: (element: HTMLElement, row: TowerRow) => void,
): void {
  arrowRows.set(carIdx, row);
  const position = String(record.pos);
  if (row.dataset["position"] !== position) row.dataset["position"] = position;

  endOutdatedArrow(carIdx, record.pos);
  const isRunning = arrows.timings.has(carIdx);
  if (!isRunning) clearArrowVisual(row);
  updateRow(row, record);
  const latest: LatestPosition = {
    pos: record.pos,
    posText: record.posText ?? String(record.pos),
    posClass: rowParts(row).pos.className,
  };
  if (isRunning) {
    arrows.latest.set(carIdx, latest);
    renderArrowPhase(row, carIdx);
  } else {
    showArrow(row, carIdx, latest);
  }
}

/** The car has changed place again: its next arrow counts from the place that this one was going to show. */
function endOutdatedArrow(carIdx: number, position: number): void {
  const shown = arrows.latest.get(carIdx);
  if (!arrows.timings.has(carIdx) || !shown || shown.pos === position) return;
  arrows.previousPositions.set(carIdx, shown.pos);
  forgetArrow(carIdx);
}

function showArrow(row: HTMLElement, carIdx: number, latest: LatestPosition): void {
  const previous = arrows.previousPositions.get(carIdx);
  arrows.previousPositions.set(carIdx, latest.pos);
  if (previous === undefined || previous === latest.pos) return;
  arrows.latest.set(carIdx, latest);
  arrows.timings.set(carIdx, {
    direction: latest.pos < previous ? "up" : "down",
    remainingMs: POSITION_ARROW_DURATION_MS,
    anchorAt: performance.now(),
    speed: 1,
  });
  renderArrowPhase(row, carIdx);
}

function renderArrowPhase(row: HTMLElement, carIdx: number): void {
  const timing = arrows.timings.get(carIdx);
  if (!timing) return;
  const { pos, num, icon } = rowParts(row);
  const { direction, anchorAt, speed } = timing;
  if (drawnDirection.get(icon) !== direction) {
    drawArrow(icon, direction);
    drawnDirection.set(icon, direction);
  }
  num.classList.toggle("pos-num--up", direction === "up");
  num.classList.toggle("pos-num--down", direction === "down");
  // Neither the leader's nor the camera's colour stands behind an arrow.
  setClass(pos, "pos");

  if (startedAnchor.get(icon) !== anchorAt) {
    startedAnchor.set(icon, anchorAt);
    const elapsed = POSITION_ARROW_DURATION_MS - arrowRemainingMs(timing, performance.now());
    const frames = arrowKeyframes(direction);
    play(icon, frames.icon, elapsed, speed);
    play(num, frames.number, elapsed, speed);
  }
  scheduleArrowFinish(carIdx);
}

function arrowKeyframes(direction: ArrowDirection): { icon: Keyframe[]; number: Keyframe[] } {
  const slide = direction === "up" ? -NUMBER_SLIDE_PX : NUMBER_SLIDE_PX;
  const at = (ms: number) => ms / POSITION_ARROW_DURATION_MS;
  const place = (y: number) => `translateY(${y}px)`;
  return {
    icon: [
      { offset: 0, transform: place(-1.35 * slide), opacity: 1, easing: SWIFT },
      { offset: at(POSITION_ARROW_IN_MS), transform: place(0), opacity: 1 },
      { offset: 1 - at(POSITION_ARROW_OUT_MS), transform: place(0), opacity: 1 },
      { offset: 1, transform: place(0), opacity: 0 },
    ],
    number: [
      { offset: 0, transform: place(0), opacity: 1, easing: SWIFT },
      { offset: at(POSITION_NUMBER_OUT_MS), transform: place(slide), opacity: 0 },
      { offset: 1, transform: place(slide), opacity: 0 },
    ],
  };
}

function play(element: Element, frames: Keyframe[], elapsed: number, speed: number): void {
  arrowAnimations.get(element)?.cancel();
  const animation = element.animate(frames, {
    id: "position-arrow",
    duration: POSITION_ARROW_DURATION_MS,
    fill: "both",
  });
  animation.playbackRate = speed || 1;
  animation.currentTime = elapsed;
  if (!(speed > 0)) animation.pause();
  arrowAnimations.set(element, animation);
}

function scheduleArrowFinish(carIdx: number): void {
  const timing = arrows.timings.get(carIdx);
  if (!timing || arrowTimers.has(carIdx)) return;
  const remaining = arrowRemainingMs(timing, performance.now());
  if (remaining <= 0) finishArrow(carIdx);
  else if (timing.speed > 0) {
    arrowTimers.set(
      carIdx,
      setTimeout(() => finishArrow(carIdx), remaining / timing.speed),
    );
  }
}

function finishArrow(carIdx: number): void {
  const row = arrowRows.get(carIdx);
  const latest = arrows.latest.get(carIdx);
  if (row) {
    const { pos, num } = rowParts(row);
    clearArrowVisual(row);
    setText(num, latest?.posText ?? "");
    pos.className = latest?.posClass ?? "pos";
    if (row.isConnected) num.animate({ opacity: [0, 1] }, { duration: NUMBER_BACK_MS, easing: "ease-out" });
  }
  if (latest) arrows.previousPositions.set(carIdx, latest.pos);
  forgetArrow(carIdx);
}

function forgetArrow(carIdx: number): void {
  clearTimeout(arrowTimers.get(carIdx));
  arrowTimers.delete(carIdx);
  arrows.timings.delete(carIdx);
  arrows.latest.delete(carIdx);
}

function clearArrowVisual(row: HTMLElement): void {
  const { num, icon } = rowParts(row);
  if (!startedAnchor.has(icon)) return;
  num.classList.remove("pos-num--up", "pos-num--down");
  for (const element of [num, icon]) arrowAnimations.get(element)?.cancel();
  startedAnchor.delete(icon);
}

// Their glow takes the time of a whole frame to draw, so each direction is drawn once, before it is needed.
const arrowPictures = new Map<ArrowDirection, HTMLCanvasElement>();

export function prepareArrows(): void {
  const { width, height, scale } = ARROW_BOX;
  for (const direction of ["up", "down"] as const) {
    const picture = document.createElement("canvas");
    picture.width = width * scale;
    picture.height = height * scale;
    const pen = lastingPen(picture);
    pen.scale(scale, scale);
    drawPositionChangeIcon(pen, width / 2, height / 2, direction);
    arrowPictures.set(direction, picture);
  }
}

function drawArrow(icon: HTMLCanvasElement, direction: ArrowDirection): void {
  const pen = lastingPen(icon);
  pen.clearRect(0, 0, icon.width, icon.height);
  pen.drawImage(arrowPictures.get(direction)!, 0, 0);
}

export function captureArrowPresentation(now = performance.now()): PositionArrowState {
  return capturePositionArrowState(arrows.previousPositions, arrows.timings, arrows.latest, now);
}

/** The next pass draws what is restored here. An arrow that is already there goes on. */
export function restoreArrowPresentation(
  stored: PositionArrowState | null | undefined,
  clock: MaybeClock = null,
  now = performance.now(),
): void {
  const restored = restorePositionArrowState(stored, now, clock);
  for (const [carIdx, timing] of arrows.timings) {
    const next = restored.timings.get(carIdx);
    const isThere =
      next?.direction === timing.direction &&
      next.speed === timing.speed &&
      Math.abs(next.remainingMs - arrowRemainingMs(timing, now)) < REPLAY_DRIFT_MS;
    if (isThere) restored.timings.set(carIdx, timing);
    else dropArrow(carIdx);
  }
  arrows = restored;
}

/** Afterwards the first position of every car shows no arrow. */
export function forgetArrows(): void {
  for (const carIdx of arrows.timings.keys()) dropArrow(carIdx);
  arrows = { previousPositions: new Map(), timings: new Map(), latest: new Map() };
  arrowRows.clear();
}

export function forgetPlace(carIdx: number): void {
  forgetArrow(carIdx);
  arrows.previousPositions.delete(carIdx);
}

function dropArrow(carIdx: number): void {
  const row = arrowRows.get(carIdx);
  if (row) clearArrowVisual(row);
  clearTimeout(arrowTimers.get(carIdx));
  arrowTimers.delete(carIdx);
}
