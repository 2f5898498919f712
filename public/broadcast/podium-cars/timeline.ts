// How the winner's car rolls to its board, and what the board makes of it. Metres and seconds.

import { clamp } from "../../js/scene/numbers";

export const DURATION = 10.837333;
/** The nose touches the board. */
export const CONTACT_TIME = 2.65;

export interface Station {
  position: number;
  x: number;
  z: number;
}

export const STATIONS: readonly Readonly<Station>[] = Object.freeze([
  Object.freeze({ position: 1, x: 0, z: 0 }),
  Object.freeze({ position: 2, x: -1.2, z: 4.4 }),
  Object.freeze({ position: 3, x: -1.2, z: -4.4 }),
]);

export interface Arrival {
  /** From the car's station; negative while it has still to come. */
  x: number;
  /** Radians; negative leans the board away from the car. */
  boardAngle: number;
  contact: boolean;
  phase: "waiting" | "arriving" | "settling" | "parked";
}

const SETS_OFF_AT = 0.2;
const COMES_FROM = -12;
const SETTLED_AFTER = 1.15;

export function arrivalAt(seconds: number): Arrival {
  const time = clamp(seconds, 0, DURATION);
  const driven = clamp((time - SETS_OFF_AT) / (CONTACT_TIME - SETS_OFF_AT));
  const sinceContact = time - CONTACT_TIME;
  const swing = -0.052 * Math.exp(-4.6 * sinceContact) * Math.sin(15 * sinceContact);
  return {
    x: driven === 1 ? 0 : COMES_FROM * (1 - driven) ** 2.4,
    boardAngle: sinceContact > 0 ? swing : 0,
    contact: sinceContact >= 0,
    phase: phaseAt(time),
  };
}

function phaseAt(time: number): Arrival["phase"] {
  if (time < SETS_OFF_AT) return "waiting";
  if (time < CONTACT_TIME) return "arriving";
  return time - CONTACT_TIME < SETTLED_AFTER ? "settling" : "parked";
}
