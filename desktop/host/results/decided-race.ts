// A race as everybody reads it: what the simulator reported and corrected later, and what the operator has mended of it in the season's
// file.

import type { SessionInfoRecord } from "../../../contract/session-info";
import type { SeasonMoment } from "./championship";
import { scoresOf, scoringOf, worthOf } from "./points";
import { officialClasses, type Result, resultsOf } from "./race-result";
import { raceToday } from "./race-today";
import { identityOf, isSameRace, type RaceClass, type Season, type SeasonRace } from "./season";

type Moment = Pick<SeasonMoment, "session" | "season">;

interface Decided {
  season: Season | undefined;
  races: Map<number, readonly Result[]>;
}

/** By document. While a ceremony gets ready, the regions ask at each of their steps. */
const decidedIn = new WeakMap<SessionInfoRecord, Decided>();

/** Of all classes, in the order of their places. Whoever is disqualified comes last. */
export function decidedResults({ session, season }: Moment, sessionNum: number): readonly Result[] {
  const before = decidedIn.get(session);
  const { races } = before && before.season === season ? before : { races: new Map() };
  const results = races.get(sessionNum) ?? decideResults({ session, season }, sessionNum);
  decidedIn.set(session, { season, races: races.set(sessionNum, results) });
  return results;
}

function decideResults(moment: Moment, sessionNum: number): Result[] {
  const reported = resultsOf(moment.session, sessionNum);
  const decisions = new Map(
    classesOfRace(moment, sessionNum).flatMap(({ drivers }) =>
      drivers.map(({ result, ...driver }, at) => [identityOf(driver), { at, result }] as const),
    ),
  );
  const decided = reported.map((each) => {
    const { at, result } = decisions.get(identityOf(each.driver)) ?? { at: Number.POSITIVE_INFINITY };
    return { ...each, at, isDisqualified: result === "DSQ", isOut: each.isOut || result !== undefined };
  });
  decided.sort((one, other) => (one.at === other.at ? 0 : one.at - other.at));
  // Nobody changes places with a car of another class.
  const order = reported.map(({ driver }) => {
    const at = decided.findIndex((each) => each.driver.carClassId === driver.carClassId);
    return decided.splice(at, 1)[0]!;
  });
  return order.sort((one, other) => Number(one.isDisqualified) - Number(other.isDisqualified));
}

function classesOfRace({ session, season }: Moment, sessionNum: number): readonly RaceClass[] {
  return (season && raceIn(season, session, sessionNum))?.classes ?? officialClasses(session, sessionNum);
}

/** Nothing for a race that the operator has voided or taken out, nor for a heat. */
function raceIn(season: Season, session: Moment["session"], sessionNum: number): SeasonRace | undefined {
  const race = raceToday(season, session, sessionNum);
  return season.races.find((each) => isSameRace(each, race));
}

/** By driver, with what pole and fastest lap bring. Nothing for a race that doesn't count. */
export function pointsOfRace(
  season: Season,
  session: Moment["session"],
  sessionNum: number,
): ReadonlyMap<number | string, number> | undefined {
  const race = raceIn(season, session, sessionNum);
  if (!race) return undefined;
  const scores = race.classes.flatMap((carClass) =>
    scoresOf(carClass, scoringOf(season, carClass), worthOf(season, race)),
  );
  return new Map(scores.map((score) => [identityOf(score.driver), score.points]));
}
