// What a race is worth. Seasons remember places, not points: whoever changes the rules of a league, in its file, has its whole
// season counted anew.

import type { RaceClass, Scoring, Season, SeasonDriver, SeasonRace } from "./season";

const USUAL_SCORING: Scoring = Object.freeze({
  points: Object.freeze([25, 18, 15, 12, 10, 8, 6, 4, 2, 1]),
  polePoints: 0,
  fastestLapPoints: 0,
});

/** A series runs for a number of weeks, and only a driver's best ones count. In a league, all rounds do. */
export const BEST_WEEKS = Object.freeze({ counted: 8, of: 12 });

export type ClassName = Pick<RaceClass, "id" | "name">;

export function scoringOf({ scoring, classes = [] }: Season, { id, name }: ClassName): Scoring {
  const own = classes.find((each) => (each.id > 0 ? each.id === id : each.name === name));
  return { ...USUAL_SCORING, ...scoring, ...own?.scoring };
}

/** Missing where all rounds count. */
export function bestOf(season: Season, carClass: ClassName): { counted: number; of: number } | undefined {
  const counted = scoringOf(season, carClass).countedRounds;
  if (counted === undefined) return season.best;
  // Whoever writes 0 means that none is left out.
  if (counted === 0) return undefined;
  const { calendar = [], races } = season;
  return { counted, of: new Set([...calendar, ...races].map(({ round }) => round)).size };
}

/** How much of its points a race brings: 0.5 for half of them. */
export function worthOf({ calendar = [] }: Season, { round, worth }: SeasonRace): number {
  return worth ?? calendar.find((planned) => planned.round === round)?.worth ?? 1;
}

export interface RaceScore {
  driver: SeasonDriver;
  /** Missing for those who have none. */
  place?: number;
  /** The place alone brings points. */
  isScoringPlace: boolean;
  points: number;
}

/** What each driver of a class scores in one race. */
export function scoresOf(
  { drivers }: Pick<RaceClass, "drivers">,
  { points, polePoints, fastestLapPoints, fastestLapWithin }: Scoring,
  worth: number,
): RaceScore[] {
  let placed = 0;
  return drivers.map((driver) => {
    if (driver.result === "DSQ") return { driver, isScoringPlace: false, points: 0 };
    const place = driver.result ? undefined : ++placed;
    const forPlace = place === undefined ? 0 : (points[place - 1] ?? 0);
    const forPole = driver.pole ? polePoints : 0;
    const isWithin = fastestLapWithin === undefined || (place !== undefined && place <= fastestLapWithin);
    const forLap = driver.fastestLap && isWithin ? fastestLapPoints : 0;
    return {
      driver,
      place,
      isScoringPlace: forPlace > 0,
      points: roundedPoints(worth * (forPlace + forPole + forLap)),
    };
  });
}

/** Thirds of points must not end in a row of nines. */
export function roundedPoints(points: number): number {
  return Math.round(100 * points) / 100;
}
