// Finds race events once a frame, for everybody who needs them.

import type { Telemetry } from "../../../contract/telemetry";
import type { Timing } from "../timing/timing";
import { eventsBetween, type RaceEvent, type RaceMoment } from "./race-events";

/** The live moment as whoever follows the whole field sees it, or one class alone. */
export interface RaceView extends RaceMoment {
  /** Nothing for the whole field. */
  carClassId: number | undefined;
  /** Since the moment before. */
  events: RaceEvent[];
}

/** Takes the moment that `timing` stands at, which must be a live one. The first view is that of the whole field. */
export type RaceWatch = (
  telemetry: Telemetry,
  timing: Pick<Timing, "positions" | "positionsOfClass">,
  playerClassId: number | undefined,
) => RaceView[];

/** Between two moments further apart the host was away: nobody knows in which order things happened. */
const LONGEST_STEP_S = 3;

export function createRaceWatch(): RaceWatch {
  let before: RaceView[] = [];

  return (telemetry, timing, playerClassId) => {
    // A region may be limited to the player's class at any time, and is right at once.
    const views = [...new Set([undefined, playerClassId])].map((carClassId): RaceView => {
      const live = carClassId === undefined ? timing.positions() : timing.positionsOfClass(carClassId);
      const now = { live, telemetry };
      const last = before.find((view) => view.carClassId === carClassId);
      return { carClassId, ...now, events: last && isNext(last, now) ? eventsBetween(last, now) : [] };
    });
    // A slower class is lapped and drives fewer laps, but its race ends with everybody's.
    const isLapCount = ({ kind }: RaceEvent) => kind === "lapsToGo";
    const lapCounts = views[0]!.events.filter(isLapCount);
    for (const view of views)
      view.events = [...view.events.filter((event) => !isLapCount(event)), ...lapCounts];
    before = views;
    return views;
  };
}

function isNext(before: RaceMoment, now: RaceMoment): boolean {
  if (now.telemetry.SessionUniqueID !== before.telemetry.SessionUniqueID) return false;
  if (now.live.meta.sessionNum !== before.live.meta.sessionNum) return true;
  const sinceS = now.live.meta.sessionTime - before.live.meta.sessionTime;
  return sinceS >= 0 && sinceS <= LONGEST_STEP_S;
}
