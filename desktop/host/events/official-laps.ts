// Official lap times as they come in, half a second after a car has crossed the line.

import { isUnderCaution } from "../timing/caution";
import type { RaceView } from "./race-watch";

export interface OfficialLap {
  lap: number;
  /** Seconds. */
  time: number;
  /** Under green all the way, and not through the pit lane. */
  isClean: boolean;
}

/** One car's laps of a race, with what is known of the one it is on. */
export interface LapBook {
  laps: OfficialLap[];
  lapsComplete: number;
  lastLapTime: number | undefined;
  isClean: boolean;
  /** Its time has not come yet. */
  awaited?: { lap: number; isClean: boolean; formerTime: number | undefined };
}

/** By car. */
export type LapBooks = Map<number, LapBook>;

export function followLaps(books: LapBooks, { live, isAfterHole }: RaceView): LapBooks {
  const { positions, meta } = live;
  if (meta.mode !== "RACE") return books;
  const isCaution = isUnderCaution(meta.sessionFlags);
  for (const { carIdx, lapsComplete, lastLapTime, isInPit } of positions) {
    // Of a car that is first seen in the middle of the race nobody knows how its lap began.
    const book = books.get(carIdx) ?? { laps: [], lapsComplete, lastLapTime, isClean: lapsComplete === 0 };
    books.set(carIdx, book);
    // It may have been in the pits meanwhile.
    if (isAfterHole) book.isClean = false;
    if (lapsComplete > book.lapsComplete) {
      book.awaited = { lap: lapsComplete, isClean: book.isClean, formerTime: book.lastLapTime };
      book.isClean = !isAfterHole;
    }
    const { awaited } = book;
    if (awaited && lastLapTime !== undefined && lastLapTime !== awaited.formerTime) {
      book.laps.push({ lap: awaited.lap, time: lastLapTime, isClean: awaited.isClean });
      book.awaited = undefined;
    }
    if (isInPit || isCaution) book.isClean = false;
    Object.assign(book, { lapsComplete, lastLapTime });
  }
  return books;
}
