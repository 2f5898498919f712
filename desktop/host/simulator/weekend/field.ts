// The cars of a session while it is computed: what each is told to do, where it is, and what was written down of it.

import type { Lap } from "./lap";
import { randomFrom } from "./random";
import { type Straights, straightsOf } from "./straights";
import { createTrace, STEP_S, type Trace } from "./trace";

/** Where a car is. The first four have the simulator's own numbers. */
export const PLACE = Object.freeze({ offTrack: 0, stall: 1, pitLane: 2, track: 3, gone: 4 });

export interface Stop {
  /** The lap at whose end the car comes in. */
  lap: number;
  /** Seconds in the stall, and the session time before which the car does not leave it. */
  standS: number;
  notBefore?: number;
  compound: number;
  /** The driver leaves the car meanwhile, which takes it out of the world. */
  garage?: boolean;
}

const FOR_GOOD_S = 1e6;

/** The car comes in at the end of this lap, and stays. */
export const lastStop = (lap: number, compound = 0): Stop => ({
  lap,
  standS: FOR_GOOD_S,
  compound,
  garage: true,
});

export interface Phase {
  seconds: number;
  /** Share of the usual speed. */
  rate: number;
  offTrack?: boolean;
}

/** Something that happens to one car, whoever is around it. */
export interface Mishap {
  phases: readonly Phase[];
  /** What the simulator counts for it. */
  points: number;
  /** The car does not go on afterwards. */
  retires?: boolean;
}

export interface Runner {
  carIdx: number;
  /** Reference seconds driven since the line that begins lap 1; negative before it. */
  progress: number;
  /** Reference seconds a second: 1 is the reference car's speed at every point of the lap. */
  rate: number;
  place: number;
  /** Metres to the left of the racing line that the car would like to keep: its column on the grid. */
  column: number;
  /** The side to which a car beside this one pushes it: 1 left, -1 right, 0 none. */
  pushed: number;
  /** Metres to the left of the racing line, and their change a second. */
  aside: number;
  asideSpeed: number;

  /** What the car would do on an empty track in this lap. */
  cleanRate: number;
  compound: number;
  tyreLaps: number;
  stops: Stop[];
  /** When a standing car came to its stall, and when it leaves. */
  stoodSince: number;
  leaveAt: number;
  /** Braking for the pit lane, out of the others' way. */
  isComingIn: boolean;
  /** The stop of this visit to the pit lane is over. */
  isLeaving: boolean;
  stallAt: number;
  finished: boolean;
  retired: boolean;

  /** The marshals' orders: no faster than this, or exactly this. */
  limit: number;
  order: number | undefined;
  /** No faster than this for a moment: somebody is on the way past. */
  yieldRate: number;

  bid: Bid | undefined;
  incident: { phases: readonly Phase[]; index: number; until: number; retires: boolean } | undefined;
  /** At the end of this step. */
  nextRate: number;
  /** Reference seconds since the line. */
  lapAt: number;
  /** Each sways in its own: no two cars wander to the same side at once. */
  phase: number;
}

/** An attempt to pass. */
export interface Bid {
  target: Runner;
  /** The target is slower by far or a lap down, and does not fight. */
  isLetBy: boolean;
  /** The side of the road: 1 left, -1 right. */
  side: number;
  /** How much faster than the target, as a share of the usual speed. */
  boost: number;
  until: number;
  succeeds: boolean;
}

export interface Crossing {
  carIdx: number;
  /** The lap completed by crossing; 0 for the line that begins the first. */
  lap: number;
  time: number;
  inPitLane: boolean;
}

export interface Rules {
  /** No passing, and the queue keeps closer together than a race does. */
  neutral: boolean;
  /** Cars run in two columns, as after a start. */
  abreast: boolean;
  /** Nobody meets anybody. */
  alone?: boolean;
  /** Seconds between two cars that follow each other as closely as they dare. */
  closestS: number;
  /** Seconds for a lap on an empty track, asked for at the start of each lap. */
  lapTimeS(runner: Runner, lap: number): number;
}

export interface Field {
  lap: Lap;
  straights: Straights;
  time: number;
  steps: number;
  runners: Runner[];
  traces: Trace[];
  crossings: Crossing[];
  mishaps: { carIdx: number; time: number; points: number }[];
  /** Cars on the road, the one furthest round the lap first. */
  road: Runner[];
  random: () => number;
}

export function createField(lap: Lap, runners: Runner[], seconds: number, seed: number): Field {
  const size = Math.ceil(seconds / STEP_S) + 1;
  const traces = runners.map(() => createTrace(size));
  const field: Field = {
    lap,
    straights: straightsOf(lap),
    time: 0,
    steps: 0,
    runners,
    traces,
    crossings: [],
    mishaps: [],
    road: [],
    random: randomFrom(seed),
  };
  writeDown(field);
  return field;
}

export function createRunner({ circuit, secondsTo }: Lap, carIdx: number, cars: number): Runner {
  const { firstStallM, lastStallM } = circuit.pitLane;
  return {
    carIdx,
    progress: 0,
    rate: 0,
    place: PLACE.track,
    column: 0,
    pushed: 0,
    aside: 0,
    asideSpeed: 0,
    cleanRate: 1,
    compound: 0,
    tyreLaps: 0,
    stops: [],
    stoodSince: 0,
    leaveAt: Number.POSITIVE_INFINITY,
    isComingIn: false,
    isLeaving: false,
    stallAt: secondsTo(firstStallM + ((lastStallM - firstStallM) * carIdx) / (cars + 1)),
    finished: false,
    retired: false,
    limit: Number.POSITIVE_INFINITY,
    order: undefined,
    yieldRate: Number.POSITIVE_INFINITY,
    bid: undefined,
    incident: undefined,
    nextRate: 0,
    lapAt: 0,
    phase: carIdx * 2.4,
  };
}

/** From now on the car does what the mishap says. */
export function upset(field: Field, runner: Runner, { phases, points, retires = false }: Mishap): void {
  field.mishaps.push({ carIdx: runner.carIdx, time: field.time, points });
  runner.bid = undefined;
  runner.incident = { phases, index: 0, until: field.time + phases[0]!.seconds, retires };
}

/** The lap a car is on, 1 for the first. */
export function lapOf({ lap }: Field, runner: Runner): number {
  return Math.floor(runner.progress / lap.seconds) + 1;
}

export function writeDown(field: Field): void {
  for (let i = 0; i < field.runners.length; i++) {
    const runner = field.runners[i]!;
    const trace = field.traces[i]!;
    trace.steps = field.steps;
    trace.progress[field.steps] = runner.progress;
    trace.rate[field.steps] = runner.rate;
    trace.aside[field.steps] = runner.aside;
    trace.asideSpeed[field.steps] = runner.asideSpeed;
    trace.place[field.steps] = runner.place;
    trace.compound[field.steps] = runner.compound;
  }
}
