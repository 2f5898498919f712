// A car that changed place shows an arrow instead of its number for a while. What is left of each arrow is kept here as
// presentation time, so that a replay shows the same one at the same moment.
import type { MaybeClock } from "../playback-clock";

/** With the time in which it comes and goes. */
export const POSITION_ARROW_DURATION_MS = 2900;
export const POSITION_ARROW_IN_MS = 340;
export const POSITION_ARROW_OUT_MS = 110;
export const POSITION_NUMBER_OUT_MS = 240;

export type ArrowDirection = "up" | "down";

export interface ArrowTiming {
  direction: ArrowDirection;
  remainingMs: number;
  /** When `remainingMs` was true. */
  anchorAt: number;
  /** Presentation time per time that passes; 0 stands still. */
  speed: number;
}

/** What the position cell shows once the arrow is gone. */
export interface LatestPosition {
  pos: number;
  posText: string;
  posClass: string;
}

export interface PositionArrowState {
  previousPositions: [carIdx: number, position: number][];
  active: {
    carIdx: number;
    direction: ArrowDirection;
    remainingMs: number;
    latest: LatestPosition | null;
  }[];
}

/** All by car index. A car with a timing has a running arrow. */
export interface PositionArrows {
  previousPositions: Map<number, number>;
  timings: Map<number, ArrowTiming>;
  latest: Map<number, LatestPosition>;
}

export function arrowRemainingMs(timing: Omit<ArrowTiming, "direction">, now: number): number {
  const remaining = Math.max(0, timing.remainingMs);
  const speed = Math.max(0, timing.speed);
  if (!(speed > 0) || !Number.isFinite(timing.anchorAt)) return remaining;
  return Math.max(0, remaining - Math.max(0, now - timing.anchorAt) * speed);
}

export function capturePositionArrowState(
  previousPositions: PositionArrows["previousPositions"],
  timings: PositionArrows["timings"],
  latest: PositionArrows["latest"],
  now: number,
): PositionArrowState {
  const active = [...timings]
    .map(([carIdx, timing]) => {
      const shown = latest.get(carIdx);
      return {
        carIdx,
        direction: timing.direction,
        remainingMs: arrowRemainingMs(timing, now),
        latest: shown ? { ...shown } : null,
      };
    })
    .filter((arrow) => arrow.remainingMs > 0);
  return { previousPositions: [...previousPositions], active };
}

/** Takes what is sound in a stored state; the arrows go on from `now` at the clock's speed. */
export function restorePositionArrowState(
  state: Partial<PositionArrowState> | null | undefined,
  now: number,
  clock?: MaybeClock,
): PositionArrows {
  const restored: PositionArrows = { previousPositions: new Map(), timings: new Map(), latest: new Map() };
  for (const [carIdx, position] of state?.previousPositions ?? []) {
    if (Number.isFinite(carIdx) && Number.isFinite(position))
      restored.previousPositions.set(carIdx, position);
  }
  const speed = clock?.paused ? 0 : Math.max(0, clock?.speed ?? 1);
  for (const { carIdx, direction, remainingMs, latest } of state?.active ?? []) {
    if (!Number.isFinite(carIdx) || !(remainingMs > 0)) continue;
    restored.timings.set(carIdx, {
      direction: direction === "down" ? "down" : "up",
      remainingMs,
      anchorAt: now,
      speed,
    });
    if (latest) restored.latest.set(carIdx, { ...latest });
  }
  return restored;
}
