// During a race the tower leaves its normal view now and then for a timed one. Each has its interval in laps of the
// leader; those that fall due together wait for one another in a queue.
import type { TowerDisplayMode } from "./state";

type TimedMode = Exclude<TowerDisplayMode, "normal">;

/** Laps of the leader between two showings; 0 is never. */
interface ModeIntervals {
  tyreInterval: number;
  pitInterval: number;
  nameInterval: number;
  bestLapInterval: number;
  lastLapInterval: number;
}

const INTERVAL_OF: Readonly<Record<TimedMode, keyof ModeIntervals>> = Object.freeze({
  tyreAge: "tyreInterval",
  pitStops: "pitInterval",
  surname: "nameInterval",
  bestLap: "bestLapInterval",
  lastLap: "lastLapInterval",
});
/** Those that fall due with the same lap come in this order. */
export const MODE_ORDER = Object.freeze(Object.keys(INTERVAL_OF) as TimedMode[]);

export function towerModesDue(leaderLap: number, intervals: Partial<ModeIntervals>): TimedMode[] {
  return MODE_ORDER.filter((mode) => {
    const interval = Math.floor(intervals[INTERVAL_OF[mode]] ?? 0);
    return leaderLap > 0 && interval > 0 && leaderLap % interval === 0;
  });
}

export function appendUniqueTowerModes(
  queue: readonly TowerDisplayMode[] | null | undefined,
  currentMode: TowerDisplayMode,
  dueModes: readonly TowerDisplayMode[],
): TowerDisplayMode[] {
  const next = Array.isArray(queue) ? [...queue] : [];
  for (const mode of dueModes) {
    const isTimed = MODE_ORDER.some((timed) => timed === mode);
    if (isTimed && mode !== currentMode && !next.includes(mode)) next.push(mode);
  }
  return next;
}

export function takeNextTowerMode(queue: readonly TowerDisplayMode[]): {
  mode: TowerDisplayMode;
  queue: TowerDisplayMode[];
} {
  const [mode = "normal", ...rest] = queue;
  return { mode, queue: rest };
}
