// Slides rows to their new places. The page is laid out in the new order first; a row then starts from where it was
// seen and falls into its place. Only transforms move, so the page is not laid out again meanwhile.

import type { PositionEntry } from "../common/places";
import { type MaybeClock, playbackRate } from "../playback-clock";

export const STANDINGS_SWAP_MS = 720;
export const BATTLE_SWAP_MS = 640;

/** The move falls off like one with a time constant of 140 ms. */
const SWAP_SETTLE = STANDINGS_SWAP_MS / 140;
const SWAP_STEPS = 16;
const SMALLEST_MOVE_PX = 0.5;
/**
 * Replayed animations may be so far from their recorded time. What was on air is recorded four times a second: a move
 * may begin by itself, with the new order, before its own record comes.
 */
export const REPLAY_DRIFT_MS = 300;

export type RowElements = Map<number, HTMLElement>;
/** By car index: where its row was seen, and for which position. */
type RowLayout = Map<number, { top: number; position: number }>;

export interface CapturedMotion {
  carIdx: number;
  /** How far from its place the row started; positive when it came from below. */
  offset: number;
  gained: boolean;
  duration: number;
  elapsed: number;
}

const activeMotions = new Map<
  number,
  Omit<CapturedMotion, "carIdx" | "elapsed"> & { animation: Animation; row: HTMLElement }
>();
const restoredMotions = new Map<number, CapturedMotion>();

/** Asking where rows stand costs a layout, and nothing moves in most passes. */
export function layoutBefore(
  rows: RowElements,
  cars: readonly Pick<PositionEntry, "carIdx" | "pos">[],
): RowLayout {
  const isMoving = cars.some(({ carIdx, pos }) => {
    const drawn = rows.get(carIdx)?.dataset["position"];
    return drawn !== undefined && drawn !== String(pos);
  });
  return isMoving ? captureRowLayout(rows) : new Map();
}

export function captureRowLayout(rows: RowElements): RowLayout {
  const layout: RowLayout = new Map();
  for (const [carIdx, row] of rows) {
    if (row.isConnected) layout.set(carIdx, { top: seenTop(row), position: positionOf(row) });
  }
  return layout;
}

/**
 * Puts the parent's children into this order. Moving an element restarts its style animations, so as few as possible
 * move, and never the `settled` ones, which have such animations and keep their own order.
 */
export function reconcileChildren(
  parent: HTMLElement,
  ordered: readonly HTMLElement[],
  settled: readonly (HTMLElement | null)[] = [],
): void {
  const wanted = new Set<Element>(ordered);
  for (const child of [...parent.children]) if (!wanted.has(child)) child.remove();
  if (ordered.every((element, index) => parent.children[index] === element)) return;

  const staying = longestOrderedRun(parent, ordered, settled);
  let next: HTMLElement | null = null;
  for (const element of [...ordered].reverse()) {
    if (!staying.has(element)) putBefore(parent, element, next);
    next = element;
  }
}

export function moveRows(
  rows: RowElements,
  before: RowLayout,
  clock: MaybeClock = null,
  duration = STANDINGS_SWAP_MS,
): void {
  const rate = playbackRate(clock);
  const moving = [...rows].filter(([carIdx, row]) => {
    const place = before.get(carIdx);
    return restoredMotions.has(carIdx) || (place && place.position !== positionOf(row));
  });
  for (const [carIdx] of moving) stop(carIdx);
  const tops = moving.map(([, row]) => seenTop(row));

  moving.forEach(([carIdx, row], index) => {
    const place = before.get(carIdx);
    const restored = restoredMotions.get(carIdx);
    restoredMotions.delete(carIdx);
    const offset = restored?.offset ?? place!.top - tops[index]!;
    if (prefersStillness() || Math.abs(offset) < SMALLEST_MOVE_PX || (rate <= 0 && !restored)) return;
    const gained = restored?.gained ?? place!.position > positionOf(row);
    start(carIdx, row, {
      offset,
      gained,
      duration: restored?.duration ?? duration,
      elapsed: restored?.elapsed ?? 0,
      rate,
    });
  });

  for (const [carIdx, { row }] of activeMotions) if (!row.isConnected) stop(carIdx);
}

export function swapKeyframes(offset: number, stackingOrder: number): Keyframe[] {
  const whole = 1 - Math.exp(-SWAP_SETTLE);
  return Array.from({ length: SWAP_STEPS + 1 }, (_, step) => {
    // Closer together at the start, where the curve is steepest.
    const time = (step / SWAP_STEPS) ** 1.8;
    const left = offset * (1 - (1 - Math.exp(-time * SWAP_SETTLE)) / whole);
    return {
      offset: time,
      transform: `translateY(${Math.round(left * 100) / 100}px)`,
      zIndex: stackingOrder,
    };
  });
}

export function resetRowMotion(): void {
  for (const carIdx of [...activeMotions.keys()]) stop(carIdx);
  restoredMotions.clear();
}

export function captureRowMotion(): CapturedMotion[] {
  return [...activeMotions]
    .filter(([, { animation }]) => animation.playState !== "finished")
    .map(([carIdx, { animation, offset, gained, duration }]) => ({
      carIdx,
      offset,
      gained,
      duration,
      elapsed: Number(animation.currentTime ?? 0),
    }));
}

/**
 * The next `moveRows` takes them up where they were. Replayed frames come many times a second: a move that is already
 * there goes on, since starting it again would make it tremble.
 */
export function restoreRowMotion(
  motions: readonly CapturedMotion[] | null | undefined,
  clock: MaybeClock = null,
): void {
  restoredMotions.clear();
  for (const motion of motions ?? []) restoredMotions.set(Number(motion.carIdx), motion);
  for (const [carIdx, { animation, offset }] of [...activeMotions]) {
    const restored = restoredMotions.get(carIdx);
    const isThere =
      restored !== undefined &&
      Math.abs(restored.offset - offset) < SMALLEST_MOVE_PX &&
      animation.playState === "running" &&
      animation.playbackRate === playbackRate(clock) &&
      Math.abs(Number(animation.currentTime) - restored.elapsed) < REPLAY_DRIFT_MS;
    if (isThere) restoredMotions.delete(carIdx);
    else stop(carIdx);
  }
}

function start(
  carIdx: number,
  row: HTMLElement,
  { offset, gained, duration, elapsed, rate }: Omit<CapturedMotion, "carIdx"> & { rate: number },
): void {
  // Rising rows pass over falling ones.
  const animation = row.animate(swapKeyframes(offset, gained ? 4 : 3), { duration });
  animation.playbackRate = rate > 0 ? rate : 1;
  if (elapsed > 0) animation.currentTime = elapsed;
  if (rate <= 0) animation.pause();
  activeMotions.set(carIdx, { animation, row, offset, gained, duration });
  animation.onfinish = () => {
    if (activeMotions.get(carIdx)?.animation === animation) activeMotions.delete(carIdx);
  };
}

function stop(carIdx: number): void {
  activeMotions.get(carIdx)?.animation.cancel();
  activeMotions.delete(carIdx);
}

/** Below the top of what it stands in, as the viewer sees it at this moment of a move. */
function seenTop(row: HTMLElement): number {
  return row.getBoundingClientRect().top - row.parentElement!.getBoundingClientRect().top;
}

function positionOf(row: HTMLElement): number {
  return Number(row.dataset["position"]);
}

export function prefersStillness(): boolean {
  return matchMedia("(prefers-reduced-motion: reduce)").matches;
}

/** The children that can stay where they are: the longest run already in the wanted order. */
function longestOrderedRun(
  parent: HTMLElement,
  ordered: readonly HTMLElement[],
  settled: readonly (HTMLElement | null)[],
): Set<HTMLElement> {
  const placeOf = new Map<Element, number>([...parent.children].map((child, index) => [child, index]));
  const present = ordered.filter((element) => placeOf.has(element));
  const runs: { weight: number; previous: number }[] = [];
  let best = -1;
  present.forEach((element, index) => {
    const run = { weight: 0, previous: -1 };
    for (let earlier = 0; earlier < index; earlier++) {
      const isInOrder = placeOf.get(present[earlier]!)! < placeOf.get(element)!;
      if (isInOrder && runs[earlier]!.weight > run.weight) {
        run.weight = runs[earlier]!.weight;
        run.previous = earlier;
      }
    }
    run.weight += settled.includes(element) ? present.length : 1;
    runs.push(run);
    if (best < 0 || run.weight > runs[best]!.weight) best = index;
  });
  const staying = new Set<HTMLElement>();
  for (let at = best; at >= 0; at = runs[at]!.previous) staying.add(present[at]!);
  return staying;
}

function putBefore(parent: HTMLElement, element: HTMLElement, next: HTMLElement | null): void {
  // Newer engines can move an element without restarting what runs on it.
  const mover = parent as HTMLElement & { moveBefore?: (node: Node, child: Node | null) => void };
  if (mover.moveBefore && element.parentElement === parent) mover.moveBefore(element, next);
  else parent.insertBefore(element, next);
}
