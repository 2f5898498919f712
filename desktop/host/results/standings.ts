// Who leads a season, by how much, and which results count.

import { pointsFor } from "./points";
import { identityOf, type Season, type SeasonDriver } from "./season";

export interface Standing {
  /** As he was in the newest race. */
  driver: SeasonDriver;
  rank: number;
  points: number;
  /** By round. */
  scores: ReadonlyMap<number, Score>;
  /** Points that take him past the driver ahead; null for the leader. */
  minToGain: number | null;
}

export interface Score {
  place: number;
  points: number;
  /** The driver has better rounds, and only so many count. */
  isDropped: boolean;
}

/** Worse than any place, and equal to another missing one. */
const UNPLACED = 1000;

/**
 * The standings of one class, or of everybody where all drive in one. Ranks and gaps are those among the drivers that are
 * `listed`.
 */
export function standingsOf(
  { races, best }: Season,
  carClassId: number | undefined,
  isListed: (driver: SeasonDriver) => boolean = () => true,
): Standing[] {
  const books = new Map<string, { driver: SeasonDriver; places: Map<number, number> }>();
  for (const { round, classes } of races) {
    const own = classes.filter(({ id }) => carClassId === undefined || id === carClassId);
    for (const { drivers } of own) {
      for (const [at, driver] of drivers.entries()) {
        const book = books.get(identityOf(driver)) ?? { driver, places: new Map<number, number>() };
        book.driver = driver;
        book.places.set(round, Math.min(at + 1, book.places.get(round) ?? Number.POSITIVE_INFINITY));
        books.set(identityOf(driver), book);
      }
    }
  }
  const rounds = [...new Set(races.map(({ round }) => round))].sort((one, other) => other - one);
  const rows = [...books.values()]
    .filter(({ driver }) => isListed(driver))
    .map(({ driver, places }) => {
      const scores = scoresOf(places, best?.counted ?? Number.POSITIVE_INFINITY);
      const counting = [...scores.values()].filter(({ isDropped }) => !isDropped);
      const points = counting.reduce((sum, score) => sum + score.points, 0);
      return { driver, points, scores, finishes: [...places.values()].sort((one, other) => one - other) };
    });
  rows.sort(
    (one, other) =>
      other.points - one.points ||
      byFirstDifference(one.finishes, other.finishes) ||
      byFirstDifference(newestFirst(one.scores, rounds), newestFirst(other.scores, rounds)),
  );
  return rows.map(({ driver, points, scores }, at) => ({
    driver,
    rank: at + 1,
    points,
    scores,
    minToGain: at === 0 ? null : rows[at - 1]!.points - points + 1,
  }));
}

function scoresOf(places: ReadonlyMap<number, number>, counted: number): Map<number, Score> {
  const byWorth = [...places].sort(([, one], [, other]) => one - other);
  const dropped = new Set(byWorth.slice(counted).map(([round]) => round));
  return new Map(
    [...places].map(([round, place]) => [
      round,
      { place, points: pointsFor(place), isDropped: dropped.has(round) },
    ]),
  );
}

/** More wins, then more second places, and so on: the first better finish decides, and so does one more of the same. */
function byFirstDifference(one: readonly number[], other: readonly number[]): number {
  const length = Math.max(one.length, other.length);
  for (let at = 0; at < length; at++) {
    const difference = placeAt(one, at) - placeAt(other, at);
    if (difference !== 0) return difference;
  }
  return 0;
}

function placeAt(places: readonly number[], at: number): number {
  return places[at] ?? UNPLACED;
}

function newestFirst(scores: ReadonlyMap<number, Score>, rounds: readonly number[]): number[] {
  return rounds.map((round) => scores.get(round)?.place ?? UNPLACED);
}
