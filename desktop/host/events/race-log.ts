// What happened in the running event, kept for the graphics that tell of single moments. What stands on air at a moment
// follows from this log and the time alone: live it is asked for now, in a replay for the replayed moment.

import type { PitVisit } from "../timing/pit-visit";
import { createNewsDesk, followNews, type News, type NewsDesk } from "./news";
import { type PitSeat, seatPitCars } from "./pit-cards";
import type { RaceView } from "./race-watch";

/** One session, as whoever sees the whole field is told of it, or one class alone. Times are session seconds. */
export interface SessionLog {
  readonly pitSeats: PitSeat[];
  readonly news: News[];
}

export interface RaceLog {
  /** Takes a live moment in. `drsFromLap` is the leader's lap. */
  follow(views: readonly RaceView[], visits: readonly PitVisit[], drsFromLap: number): void;
  /** Nothing for a session that was never followed. */
  of(sessionNum: number, carClassId?: number): SessionLog | undefined;
}

interface OpenLog extends SessionLog {
  until: number;
  desk: NewsDesk;
}

export function createRaceLog(): RaceLog {
  const logs = new Map<string, OpenLog>();
  const keyOf = (sessionNum: number, carClassId?: number) => `${sessionNum} ${carClassId}`;
  let event: number | undefined;

  function logFor({ live, carClassId }: RaceView): OpenLog {
    const { sessionNum, sessionTime } = live.meta;
    const key = keyOf(sessionNum, carClassId);
    let log = logs.get(key);
    // The session was started again; what was seen of it never happened.
    if (!log || sessionTime < log.until - 1)
      log = { pitSeats: [], news: [], until: sessionTime, desk: createNewsDesk() };
    log.until = sessionTime;
    logs.set(key, log);
    return log;
  }

  return {
    follow(views, visits, drsFromLap) {
      const { SessionUniqueID } = views[0]!.telemetry;
      if (event !== SessionUniqueID) logs.clear();
      event = SessionUniqueID;
      for (const view of views) {
        const log = logFor(view);
        seatPitCars(log.pitSeats, visits, view.live);
        log.news.push(...followNews(log.desk, view, drsFromLap));
      }
    },
    of: (sessionNum, carClassId) => logs.get(keyOf(sessionNum, carClassId)),
  };
}
