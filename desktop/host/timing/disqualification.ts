import { DISQUALIFIED_BITS } from "../../../contract/telemetry";
import type { Car } from "./car";
import { isRaceOver } from "./homecoming";
import type { TimedSession } from "./session";

/**
 * Race control shows it to a car on the road, whose driver may go on all the same. What the stewards decide is in the results, and counts
 * once the race is over.
 */
export function followDisqualification(car: Car, session: TimedSession): void {
  const { carIdx } = car.entrant;
  const { frame, roster } = session;
  const isShown = ((frame.CarIdxSessionFlags?.[carIdx] ?? 0) & DISQUALIFIED_BITS) !== 0;
  const hasLostResult = isRaceOver(session) && roster.results.get(carIdx)?.isDisqualified === true;
  car.isDisqualified = isShown || hasLostResult;
}
