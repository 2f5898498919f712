// What brings the pace car out on an oval: a spin is enough, and in a pack it seldom stays with one car.

import { SESSION_FLAG_BITS as FLAG } from "../../../../contract/telemetry";
import type { Phase } from "./field";
import type { Story } from "./story";

/** Cars that stand side by side or behind each other in the race, and end up in the same accident. */
export interface Wreck {
  /** The leader's lap, as a share of the race, or so many before its end. */
  share?: number;
  lapsToGo?: number;
  /** From 0. */
  fromPlace: number;
  cars: number;
}

export const WRECKS: readonly Wreck[] = [
  { share: 0.24, fromPlace: 5, cars: 10 },
  { share: 0.62, fromPlace: 13, cars: 1 },
  { lapsToGo: 3, fromPlace: 7, cars: 2 },
];

const SPIN: readonly Phase[] = [
  { seconds: 2, rate: 0.3 },
  { seconds: 5, rate: 0.01 },
  { seconds: 4, rate: 0.3 },
];
const INTO_THE_WALL: readonly Phase[] = [
  { seconds: 2, rate: 0.25 },
  { seconds: 11, rate: 0, offTrack: true },
  { seconds: 4, rate: 0.2 },
];
const OUT: readonly Phase[] = [
  { seconds: 2, rate: 0.2 },
  { seconds: 50, rate: 0 },
];

type Fate = Pick<Story, "phases" | "points" | "flag" | "servedInS" | "retires">;

/** One after the other: the first has caused it, and the last ones nearly got through. */
const FATES: readonly Fate[] = [
  { phases: SPIN, points: 2 },
  { phases: INTO_THE_WALL, points: 4, flag: FLAG.repair, servedInS: 55 },
  { phases: OUT, points: 4, flag: FLAG.repair, retires: true },
];

export const fateOf = (car: number): Fate => FATES[car % FATES.length]!;
