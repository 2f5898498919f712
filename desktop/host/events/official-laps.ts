// Official lap times as they come in, half a second after a car has crossed the line, and which of them two rivals have in
// common.

import type { LivePositions } from "../../../contract/positions";
import { takesPart } from "../../../public/js/common/places";
import { isUnderCaution } from "../timing/caution";
import type { News, NewsRules, NewsSoFar } from "./news";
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

const COMPARED_LAPS = 4;

/** Those up to this lap; nothing when one of the four does not count. */
export function lastFourLaps(book: LapBook | undefined, endLap: number): OfficialLap[] | undefined {
  const isCompared = ({ lap, isClean }: OfficialLap) =>
    isClean && lap <= endLap && lap > endLap - COMPARED_LAPS;
  const laps = book?.laps.filter(isCompared);
  return laps?.length === COMPARED_LAPS ? laps : undefined;
}

/** The next car of the class, ahead if there is one. */
export function rivalOf(carIdx: number, { positions }: LivePositions): number | undefined {
  const carClassId = positions.find((position) => position.carIdx === carIdx)?.carClassId;
  const classmates = positions.filter(
    (position) => position.carClassId === carClassId && takesPart(position),
  );
  const place = classmates.findIndex((position) => position.carIdx === carIdx);
  return place < 0 ? undefined : (classmates[place - 1] ?? classmates[place + 1])?.carIdx;
}

/** Every so many laps of the leader, as soon as the car on camera and its rival have both driven his last one. */
export function comparisonNews(
  soFar: NewsSoFar,
  { live }: RaceView,
  books: LapBooks,
  { compareEveryLaps, chosenRival }: NewsRules,
): News[] {
  const { leaderLap, camCarIdx: carIdx, isCheckered, mode, sessionTime: at } = live.meta;
  const endLap = leaderLap - 1 - ((leaderLap - 1) % compareEveryLaps);
  const isDue = mode === "RACE" && !isCheckered && endLap >= COMPARED_LAPS && endLap > soFar.comparedLap;
  if (!isDue) return [];
  const rivalCarIdx = chosenRival?.carIdx === carIdx ? chosenRival.rivalCarIdx : rivalOf(carIdx, live);
  if (rivalCarIdx === undefined) return [];
  const both = [books.get(carIdx), books.get(rivalCarIdx)];
  if (both.some((book) => (book?.laps.at(-1)?.lap ?? 0) < endLap)) return [];
  soFar.comparedLap = endLap;
  const haveFour = both.every((book) => lastFourLaps(book, endLap));
  return haveFour ? [{ at, kind: "last4laps", carIdx, rivalCarIdx, endLap }] : [];
}
