// Who leads a season, by how much, and which results count.

import { pointsFor } from "./points";
import { identityOf, type Season, type SeasonDriver } from "./season";

export interface Standing {
  /** As he was in the newest race. */
  driver: SeasonDriver;
  rank: number;
  points: number;
  /** By round, the best first. */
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
  const books = new Map<number | string, { driver: SeasonDriver; places: Map<number, number> }>();
  for (const { round, classes } of races) {
    const own = classes.filter(({ id }) => carClassId === undefined || id === carClassId);
    for (const { drivers } of own) {
      for (const [at, driver] of drivers.entries()) {
        const identity = identityOf(driver);
        const book = books.get(identity);
        if (!book) books.set(identity, { driver, places: new Map([[round, at + 1]]) });
        else {
          book.driver = driver;
          book.places.set(round, Math.min(at + 1, book.places.get(round) ?? UNPLACED));
        }
      }
    }
  }
  const rounds = [...new Set(races.map(({ round }) => round))].sort((one, other) => other - one);
  const rows = [...books.values()]
    .filter(({ driver }) => isListed(driver))
    .map(({ driver, places }) => {
      const bestFirst = [...places].sort(([, one], [, other]) => one - other);
      const scores = new Map<number, Score>();
      let points = 0;
      for (const [at, [round, place]] of bestFirst.entries()) {
        const isDropped = best !== undefined && at >= best.counted;
        scores.set(round, { place, points: pointsFor(place), isDropped });
        if (!isDropped) points += pointsFor(place);
      }
      return { driver, points, scores, finishes: bestFirst.map(([, place]) => place) };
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
