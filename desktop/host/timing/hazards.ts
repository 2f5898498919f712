// Cars that stand or crawl on the road or beside it, where others come at full speed.

import type { TrackHazard } from "../../../contract/positions";
import { SESSION_FLAG_BITS, TRACK_SURFACES } from "../../../contract/telemetry";
import { type Car, changedBetween, isFinished, metresPerS, type SessionMoment } from "./car";
import type { TimedSession } from "./session";

const YELLOW =
  SESSION_FLAG_BITS.yellow |
  SESSION_FLAG_BITS.yellowWaving |
  SESSION_FLAG_BITS.caution |
  SESSION_FLAG_BITS.cautionWaving;

const CRAWLING_M_PER_S = 40 / 3.6;
/** Whoever still rolls, so close behind another slow car, has done nothing but arrive at the end of a queue. */
const QUEUE = { rollsAtMPerS: 3, withinM: 30, slowerThanMPerS: 80 / 3.6 };
/** Whoever stops for a moment and drives on is no hazard. */
const HAZARD_AFTER_S = 2;
/** A car that limps on, now a little faster and now slower, must not open and fold the yellow bands each time. */
const HAZARD_LASTS_S = 4;
/** Whoever rolls out has lost more than that on the way to where he stands, measured by his last lap. A spin is over sooner. */
const SPIN_COSTS_S = 4.5;
const WAY_M = 1000;
const LONGEST_WAY_LAPS = 0.3;
/** From a standing start every car is slow. */
const STARTING_S = 8;

/** Once all cars are where this moment has them. */
export function followHazards(cars: readonly Car[], moment: SessionMoment): void {
  const changedAt = changedBetween(moment.now - moment.unseenS, moment.now);
  for (const car of cars) followHazard(car, cars, moment, changedAt);
}

function followHazard(car: Car, cars: readonly Car[], moment: SessionMoment, changedAt: number): void {
  const { now } = moment;
  if (!isSlow(car, moment) || isInQueue(car, cars, moment)) car.slowSince = Number.NaN;
  else if (Number.isNaN(car.slowSince)) car.slowSince = changedAt;
  if (!(now - car.slowSince >= HAZARD_AFTER_S)) return;
  if (!(now <= car.hazardUntil)) {
    car.hazardSince = car.slowSince;
    // Of a car that slowed down in a hole between two frames, nobody knows how.
    car.isSudden = car.slowSince > moment.watchedSince && !hasRolledOut(car, moment);
  }
  car.hazardUntil = now + HAZARD_LASTS_S;
}

function hasRolledOut({ slowSince, progress, passed }: Car, { trackLengthM }: SessionMoment): boolean {
  const from = progress.laps - Math.min(WAY_M / trackLengthM, LONGEST_WAY_LAPS);
  const usualS = passed.timeAt(progress.laps - 1) - passed.timeAt(from - 1);
  return slowSince - passed.timeAt(from) - usualS > SPIN_COSTS_S;
}

function isSlow(car: Car, moment: SessionMoment): boolean {
  const { now, startedAt, isUnderWay } = moment;
  const isRacing = isUnderWay && now - startedAt > STARTING_S && !isFinished(car);
  // Whoever is stranded beside the road has marshals around the car.
  const isAtRoad = car.surface === TRACK_SURFACES.OnTrack || car.surface === TRACK_SURFACES.OffTrack;
  return isRacing && isAtRoad && !car.isInPit && metresPerS(car, moment) < CRAWLING_M_PER_S;
}

/** Large fields jam in their first corners, and nobody has spun there. */
function isInQueue(car: Car, cars: readonly Car[], moment: SessionMoment): boolean {
  if (metresPerS(car, moment) < QUEUE.rollsAtMPerS) return false;
  return cars.some((other) => {
    if (other === car || other.isInPit || other.progress.lapDistPct < 0) return false;
    const lapsAhead = (other.progress.lapDistPct - car.progress.lapDistPct + 1) % 1;
    const isClose = lapsAhead > 0 && lapsAhead * moment.trackLengthM < QUEUE.withinM;
    return isClose && metresPerS(other, moment) < QUEUE.slowerThanMPerS;
  });
}

/** What the maps warn of: cars in the way, and yellow flags. */
export function trackHazardOf({ frame, order }: TimedSession): TrackHazard {
  const hazards = order
    .filter((car) => frame.SessionTime <= car.hazardUntil)
    .map(({ entrant, progress, hazardSince, isSudden }) => ({
      carIdx: entrant.carIdx,
      lapDistPct: progress.lapDistPct,
      since: hazardSince,
      isSudden,
    }))
    // Maps mark only some of many, and would go from car to car with each change of places.
    .sort((one, other) => one.since - other.since);
  const explicitYellow = (frame.SessionFlags & YELLOW) !== 0;
  return { active: explicitYellow || hazards.length > 0, explicitYellow, hazards };
}
