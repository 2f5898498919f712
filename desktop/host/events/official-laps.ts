// Official lap times as they come in, up to two seconds after a car has crossed the line.

import type { RaceView } from "./race-watch";

export interface OfficialLap {
  lap: number;
  /** Seconds. */
  time: number;
}

/** One car's laps of a race, with what is known of the one it is on. */
export interface LapBook {
  laps: OfficialLap[];
  lapsComplete: number;
  lastLapTime: number | undefined;
  /** Its time has not come yet. */
  awaited?: { lap: number; formerTime: number | undefined; since: number } | undefined;
}

/** By car. */
export type LapBooks = Map<number, LapBook>;

/** By then the official time is there. */
const LONGEST_WAIT_S = 3;

export function followLaps(books: LapBooks, { live, isAfterHole }: RaceView): LapBooks {
  if (live.meta.mode !== "RACE") return books;
  const { sessionTime } = live.meta;
  for (const { carIdx, lapsComplete, lastLapTime, lapDistPct } of live.positions) {
    const book: LapBook = books.get(carIdx) ?? { laps: [], lapsComplete, lastLapTime };
    books.set(carIdx, book);
    // The time that stands there by now may be that of any lap.
    if (isAfterHole) book.awaited = undefined;
    else if (lapsComplete > book.lapsComplete)
      book.awaited = { lap: lapsComplete, formerTime: book.lastLapTime, since: sessionTime };
    const { awaited } = book;
    // Whoever drives the very same time again has no new one. Whoever has left keeps his old one.
    const isRepeated = awaited && sessionTime - awaited.since > LONGEST_WAIT_S && lapDistPct >= 0;
    if (awaited && lastLapTime !== undefined && (lastLapTime !== awaited.formerTime || isRepeated)) {
      book.laps.push({ lap: awaited.lap, time: lastLapTime });
      book.awaited = undefined;
    }
    Object.assign(book, { lapsComplete, lastLapTime });
  }
  return books;
}
