// Several cars in one accident, and one car that has trouble for long, make a single moment.

import { GRAVITY, type Incident } from "./incident-news";
import type { KeyMoment, MomentCar } from "./key-moment";

/** One car's trouble. */
export interface Mishap {
  readonly carIdx: number;
  readonly lapDistPct: number;
  readonly incident: Incident;
  /** Session seconds. */
  readonly at: number;
}

/** Somebody may still become a part of it. */
export interface OpenIncident {
  moment: KeyMoment;
  readonly lapDistPct: number;
}

const SAME_CAR_AGAIN_S = 10;
const SAME_ACCIDENT_S = 5;
/** A pack needs that much road to come to a stand. */
const SAME_ACCIDENT_M = 200;

export function isStillOpen({ moment }: OpenIncident, now: number): boolean {
  return now - moment.sessionTime <= SAME_CAR_AGAIN_S;
}

export function isPartOf(
  { moment, lapDistPct }: OpenIncident,
  mishap: Mishap,
  trackLengthM: number,
): boolean {
  if (moment.cars.some(({ carIdx }) => carIdx === mishap.carIdx)) return true;
  const apart = Math.abs(mishap.lapDistPct - lapDistPct);
  const isNear = Math.min(apart, 1 - apart) * trackLengthM <= SAME_ACCIDENT_M;
  return isNear && mishap.at - moment.sessionTime <= SAME_ACCIDENT_S;
}

/** It is about whoever fared worst, and not about whoever only ran wide there a moment before. */
export function withCar(moment: KeyMoment, car: MomentCar | undefined, incident: Incident): KeyMoment {
  const isWorst = !moment.incident || GRAVITY[incident] > GRAVITY[moment.incident];
  const others = moment.cars.filter((other) => other !== car);
  const cars = car ? [car] : [];
  if (isWorst) return { ...moment, incident, cars: [...cars, ...others] };
  const isKnown = car !== undefined && moment.cars.includes(car);
  return isKnown ? moment : { ...moment, cars: [...others, ...cars] };
}
