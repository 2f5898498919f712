// What happened in the running event, kept for the graphics that tell of single moments. What stands on air at a moment
// follows from this log and the time alone: live it is asked for now, in a replay for the replayed moment.

import type { LivePositions } from "../../../contract/positions";
import type { Telemetry } from "../../../contract/telemetry";
import type { Timing } from "../timing/timing";
import { type PitSeat, seatPitCars } from "./pit-cards";

/** One session, as whoever sees the whole field is told of it, or one class alone. Times are session seconds. */
export interface SessionLog {
  readonly pitSeats: PitSeat[];
}

export interface RaceLog {
  /** Takes the live moment in that `timing` stands at. */
  follow(
    telemetry: Pick<Telemetry, "SessionUniqueID">,
    timing: Pick<Timing, "positions" | "positionsOfClass" | "pitVisits">,
    playerClassId?: number,
  ): void;
  /** Nothing for a session that was never followed. */
  of(sessionNum: number, carClassId?: number): SessionLog | undefined;
}

export function createRaceLog(): RaceLog {
  const logs = new Map<string, SessionLog & { until: number }>();
  const keyOf = (sessionNum: number, carClassId?: number) => `${sessionNum} ${carClassId}`;
  let event: number | undefined;

  function logFor({ sessionNum, sessionTime }: LivePositions["meta"], carClassId?: number): SessionLog {
    const key = keyOf(sessionNum, carClassId);
    let log = logs.get(key);
    // The session was started again; what was seen of it never happened.
    if (!log || sessionTime < log.until - 1) log = { pitSeats: [], until: sessionTime };
    log.until = sessionTime;
    logs.set(key, log);
    return log;
  }

  return {
    follow({ SessionUniqueID }, timing, playerClassId) {
      if (event !== SessionUniqueID) logs.clear();
      event = SessionUniqueID;
      // A region may be limited to the player's class at any time, and is right at once.
      for (const carClassId of new Set([undefined, playerClassId])) {
        const live = carClassId === undefined ? timing.positions() : timing.positionsOfClass(carClassId);
        seatPitCars(logFor(live.meta, carClassId).pitSeats, timing.pitVisits(), live);
      }
    },
    of: (sessionNum, carClassId) => logs.get(keyOf(sessionNum, carClassId)),
  };
}
