// Several cars in one accident, and one car that has trouble for long, make a single moment.

import type { Incident, KeyMoment, MomentCar } from "./key-moment";

export const GRAVITY: Readonly<Record<Incident, number>> = { offTrack: 0, spin: 1, crash: 2 };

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
  /** Where each car came into it. */
  readonly places: number[];
}

/** Highlights show an incident for some eight seconds: what follows later makes a moment of its own. Notices wait for longer. */
const SAME_CAR_AGAIN_S = 10;
const SAME_ACCIDENT_S = 5;
/** Whoever comes later needs that much road to stop behind them. */
const SAME_ACCIDENT_M = 200;

export function isStillOpen({ moment }: OpenIncident, now: number): boolean {
  return now - moment.sessionTime <= SAME_CAR_AGAIN_S;
}

export function isPartOf({ moment, places }: OpenIncident, mishap: Mishap, trackLengthM: number): boolean {
  if (moment.cars.some(({ carIdx }) => carIdx === mishap.carIdx)) return true;
  return isNear(places, mishap, trackLengthM) && mishap.at - moment.sessionTime <= SAME_ACCIDENT_S;
}

/** A pack spreads over much more road than one car needs, but each of its cars is close to another one. */
export function isNear(
  places: readonly number[],
  { lapDistPct }: Pick<Mishap, "lapDistPct">,
  trackLengthM: number,
): boolean {
  return places.some((place) => {
    const apart = Math.abs(lapDistPct - place);
    return Math.min(apart, 1 - apart) * trackLengthM <= SAME_ACCIDENT_M;
  });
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
