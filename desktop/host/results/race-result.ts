// The results of a session as the simulator gives them, which knows of penalties that the order on the road doesn't.

import type { LivePositions } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { dynamicField, listIn, numberIn, unwrapSessionInfo } from "../../../public/js/session-document";
import { type Entrant, entrantsOf } from "./entrants";
import type { RaceClass } from "./season";

export interface Result {
  driver: Entrant;
  lapsComplete: number;
  /** Seconds behind the leader of the race; NaN for none. */
  behindS: number;
  /** NaN for none. */
  bestLapS: number;
  isOut: boolean;
}

/** Of all classes, in the order of their places. */
export function resultsOf(session: SessionInfoRecord, sessionNum: number): Result[] {
  const entrants = entrantsOf(session);
  const sessions = listIn(unwrapSessionInfo(session).SessionInfo?.Sessions);
  const own = sessions.find(
    (entry, at) => numberIn(dynamicField(entry, "SessionNum", at + 1)) === sessionNum,
  );
  const rows = listIn(dynamicField(own, "ResultsPositions")).flatMap((entry, at) => {
    const get = (key: string) => dynamicField(entry, key, at + 1);
    const driver = entrants.get(numberIn(get("CarIdx")));
    const bestLapS = numberIn(get("FastestTime"));
    if (!driver) return [];
    const result: Result = {
      driver,
      lapsComplete: numberIn(get("LapsComplete")) || 0,
      behindS: numberIn(get("Time")),
      bestLapS: bestLapS > 0 ? bestLapS : Number.NaN,
      isOut: !/^(running)?$/i.test(String(get("ReasonOutStr") ?? "")),
    };
    return [{ result, position: numberIn(get("Position")) }];
  });
  return rows.sort((one, other) => one.position - other.position).map(({ result }) => result);
}

/** The race as the simulator's results have it. Who has completed no lap has no place. */
export function officialClasses(session: SessionInfoRecord, sessionNum: number): RaceClass[] {
  const placed = resultsOf(session, sessionNum).filter(({ lapsComplete }) => lapsComplete > 0);
  return classesOf(placed.map(({ driver }) => driver));
}

/** The race as it would end now. */
export function liveClasses(session: SessionInfoRecord, { positions, meta }: LivePositions): RaceClass[] {
  const entrants = entrantsOf(session);
  // On a long lap nobody has completed one for the first minutes.
  const hasPlace = positions.filter(
    ({ lapsComplete, isOut }) => lapsComplete > 0 || !(isOut || meta.isCheckered),
  );
  return classesOf(hasPlace.flatMap(({ carIdx }) => entrants.get(carIdx) ?? []));
}

function classesOf(order: readonly Entrant[]): RaceClass[] {
  const classes = new Map<number, RaceClass & { drivers: Entrant[] }>();
  for (const driver of order) {
    const { carClassId: id, className: name } = driver;
    const own = classes.get(id) ?? { id, name, drivers: [] };
    own.drivers.push(driver);
    classes.set(id, own);
  }
  return [...classes.values()];
}
