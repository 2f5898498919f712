// What a driver needs to gain a place in the championship, as a commentator would say it: so many points in the races to come, and
// only if they can be had there.

import { type ClassName, roundedPoints, scoringOf } from "./points";
import { type PlannedRound, racesIn, type Season } from "./season";
import type { Standing } from "./standings";

export interface RoundToCome {
  round: number;
  /** That a driver can still score there. */
  mostPoints: number;
}

/** The round of the loaded event, and how many races that has. */
export interface Tonight {
  round: number;
  event: number;
  races: number;
}

/** Where nobody wrote down what comes after tonight, there is no end. */
const UNKNOWN_ROUND: RoundToCome = { round: Number.POSITIVE_INFINITY, mostPoints: Number.POSITIVE_INFINITY };

export function roundsToCome(season: Season, carClass: ClassName, tonight: Tonight): RoundToCome[] {
  const { calendar = [] } = season;
  const { points, polePoints, fastestLapPoints } = scoringOf(season, carClass);
  const mostInRace = Math.max(0, ...points) + polePoints + fastestLapPoints;
  const usualRaces = usualRacesIn(season, tonight.round);
  const isPlanned = calendar.some(({ round }) => round === tonight.round);
  // An event that nobody has planned is driven all the same.
  const planned: Pick<PlannedRound, "round" | "races" | "worth">[] = [...calendar];
  if (!isPlanned) planned.push({ round: tonight.round });
  const known = planned.map(({ round, races = usualRaces, worth = 1 }) => {
    const driven = racesIn(season, round);
    const before = driven.filter(({ event }) => event !== tonight.event).length;
    const isTonight = round === tonight.round;
    const isOver = driven.length > 0 && !isTonight;
    const all = isOver ? driven.length : isTonight ? Math.max(races, before + tonight.races) : races;
    return { round, mostPoints: Math.max(0, all - driven.length) * worth * mostInRace };
  });
  return [
    ...known.filter(({ mostPoints }) => mostPoints > 0),
    ...(calendar.length === 0 ? [UNKNOWN_ROUND] : []),
  ];
}

/** As many as every evening so far had. A commentator must not promise a second race that may not come. */
function usualRacesIn(season: Season, roundTonight: number): number {
  const rounds = new Set(season.races.map(({ round }) => round));
  rounds.delete(roundTonight);
  return rounds.size === 0 ? 1 : Math.min(...[...rounds].map((round) => racesIn(season, round).length));
}

/**
 * The fewest points with which he passes whoever has so many, or null where even wins would not do. Where only the best rounds count,
 * one that he raises may cost him another that has counted so far.
 */
export function pointsToPass(
  aim: number,
  { scores }: Pick<Standing, "scores">,
  toCome: readonly RoundToCome[],
  countedRounds = Number.POSITIVE_INFINITY,
): number | null {
  const rounds = [...scores];
  const neededIn = (raised: readonly RoundToCome[]) => {
    const isRaised = (round: number) => raised.some((each) => each.round === round);
    const pointsWhere = (areRaised: boolean) =>
      rounds.filter(([round]) => isRaised(round) === areRaised).map(([, { points }]) => points);
    const others = pointsWhere(false).sort((one, other) => other - one);
    const counting = others.slice(0, countedRounds - raised.length);
    const needed = Math.floor(roundedPoints(aim - sumOf([...pointsWhere(true), ...counting]))) + 1;
    return needed <= sumOf(raised.map(({ mostPoints }) => mostPoints)) ? needed : Number.POSITIVE_INFINITY;
  };
  // Each further round may cost him one more, so he raises no more of them than he has to.
  const fewestIn = (order: readonly RoundToCome[]) => {
    for (let count = 1; count <= Math.min(order.length, countedRounds); count++) {
      const needed = neededIn(order.slice(0, count));
      if (needed < Number.POSITIVE_INFINITY) return needed;
    }
    return Number.POSITIVE_INFINITY;
  };
  const richestFirst = [...toCome].sort((one, other) => other.mostPoints - one.mostPoints);
  const isBegun = ({ round }: RoundToCome) => scores.has(round);
  // What he has scored tonight counts with what he adds to it.
  const begunFirst = [...richestFirst.filter(isBegun), ...richestFirst.filter((each) => !isBegun(each))];
  const fewest = Math.min(fewestIn(richestFirst), fewestIn(begunFirst));
  return Number.isFinite(fewest) ? fewest : null;
}

function sumOf(numbers: readonly number[]): number {
  return numbers.reduce((sum, each) => sum + each, 0);
}
