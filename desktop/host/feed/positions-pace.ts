// How often pages hear of the running order: five times a second, and at once when a place or the clock's second changes.
// A graphic that would be too restless that way waits on its own page, as the relative box does.

import type { LivePositionsRecord } from "../../../contract/positions";

// Frames come every 60 ms or so: waiting for the full 200 ms would make it a quarter longer.
const PERIOD_S = 0.185;

export function createPositionsPace() {
  let lastTime = Number.NaN;
  let lastNews = "";
  /** Goes by the session's own clock, so that a race can also be run faster than it was driven. */
  return function isDue({ positions, meta }: LivePositionsRecord): boolean {
    const news = [Math.floor(meta.sessionTimeRemain), ...positions.map(({ carIdx }) => carIdx)].join();
    // The clock starts again with each session.
    if (news === lastNews && Math.abs(meta.sessionTime - lastTime) < PERIOD_S) return false;
    lastNews = news;
    lastTime = meta.sessionTime;
    return true;
  };
}
