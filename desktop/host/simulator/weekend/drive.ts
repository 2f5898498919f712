// Moves a field of cars round the circuit step by step and writes down where each one was. Sessions decide what the
// cars are told to do; how they follow, slipstream, pass and stop is the same in all of them.

import { CIRCUIT, isCorner, LAP_LENGTH_M, sectionLengthM } from "./circuit";
import { LAP_S, metresAt, secondsTo, speedAt, wrap } from "./lap";
import { randomFrom } from "./random";

export const STEP_S = 0.4;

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

export interface Phase {
  seconds: number;
  /** Share of the usual speed. */
  rate: number;
  offTrack?: boolean;
}

/** Something that happens to one car at one place, whoever is around it. */
export interface Incident {
  lap: number;
  /** Metres from the line. */
  atM: number;
  phases: readonly Phase[];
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
  /** Metres to the left of the racing line, and their change a second. */
  aside: number;
  asideSpeed: number;

  /** What the car would do on an empty track in this lap. */
  cleanRate: number;
  compound: number;
  tyreLaps: number;
  stops: Stop[];
  incidents: Incident[];
  /** When a standing car came to its stall, and when it leaves. */
  stoodSince: number;
  leaveAt: number;
  /** The stop of this visit to the pit lane is over. */
  isLeaving: boolean;
  stallAt: number;
  finished: boolean;
  retired: boolean;

  /** The marshals' orders: no faster than this, or exactly this. */
  limit: number;
  order: number | undefined;

  bid: Bid | undefined;
  incident: { phases: readonly Phase[]; index: number; until: number; retires: boolean } | undefined;
  nextRate: number;
  lapAt: number;
  phase: number;
}

/** An attempt to pass. */
interface Bid {
  target: Runner;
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

/** Where a car was, between two steps as well: its speed changes evenly from one to the next. */
export function progressAt(trace: Trace, time: number): number {
  const last = trace.steps;
  const index = stepAt(trace, time);
  const since = index === last ? 0 : Math.max(0, time - index * STEP_S);
  const rate = trace.rate[index]!;
  const change = index === last ? 0 : (trace.rate[index + 1]! - rate) / STEP_S;
  return trace.progress[index]! + rate * since + (change * since * since) / 2;
}

export function stepAt(trace: Trace, time: number): number {
  return Math.max(0, Math.min(trace.steps, Math.floor(time / STEP_S)));
}

/** How far to the left of the racing line a car is, and how hard it is turning away from it. */
export function asideAt(trace: Trace, time: number): { metres: number; accelerationMs2: number } {
  const from = stepAt(trace, time);
  const to = Math.min(trace.steps, from + 1);
  const share = Math.min(1, Math.max(0, time / STEP_S - from));
  const way = trace.aside[to]! - trace.aside[from]!;
  const leaving = trace.asideSpeed[from]! * STEP_S;
  const arriving = trace.asideSpeed[to]! * STEP_S;
  // The one smooth curve that has these places and speeds at both steps.
  const square = 3 * way - 2 * leaving - arriving;
  const cube = leaving + arriving - 2 * way;
  return {
    metres: trace.aside[from]! + share * (leaving + share * (square + share * cube)),
    accelerationMs2: (2 * square + 6 * cube * share) / STEP_S ** 2,
  };
}

/** When the car came to a point; it must have got there. */
export function timeAtProgress(trace: Trace, progress: number): number {
  let low = 0;
  let high = trace.steps;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (trace.progress[middle]! <= progress) low = middle;
    else high = middle;
  }
  const rate = trace.rate[low]!;
  return low * STEP_S + secondsUntil(progress - trace.progress[low]!, rate, trace.rate[high]!);
}

/** All that was written down of one car, an entry for each step. */
export interface Trace {
  /** The last step written. */
  steps: number;
  progress: Float64Array;
  rate: Float32Array;
  aside: Float32Array;
  asideSpeed: Float32Array;
  place: Uint8Array;
  compound: Uint8Array;
}

export interface Rules {
  /** No passing, and the queue keeps closer together than a race does. */
  neutral: boolean;
  /** Cars run in two columns, as after a start. */
  abreast: boolean;
  /** Seconds between two cars that follow each other as closely as they dare. */
  closestS: number;
  /** Seconds for a lap on an empty track, asked for at the start of each lap. */
  lapTimeS(runner: Runner, lap: number): number;
}

export interface Field {
  time: number;
  steps: number;
  runners: Runner[];
  traces: Trace[];
  crossings: Crossing[];
  /** Cars on the road, the one furthest round the lap first. */
  road: Runner[];
  random: () => number;
}

const PIT = {
  entry: secondsTo(CIRCUIT.pitLane.entryM),
  exit: secondsTo(CIRCUIT.pitLane.exitM),
  speed: CIRCUIT.pitLane.speedKmh / 3.6,
};

/** Straights long enough to pass a car of the same speed: where they begin and end, in reference seconds. */
const PASSING_STRAIGHTS = passingStraights(430);
/** Enough to get past somebody who lets it happen. */
const LAPPING_STRAIGHTS = passingStraights(180);

export function createField(runners: Runner[], seconds: number, seed: number): Field {
  const size = Math.ceil(seconds / STEP_S) + 1;
  const traces = runners.map(() => ({
    steps: 0,
    progress: new Float64Array(size),
    rate: new Float32Array(size),
    aside: new Float32Array(size),
    asideSpeed: new Float32Array(size),
    place: new Uint8Array(size),
    compound: new Uint8Array(size),
  }));
  const field: Field = {
    time: 0,
    steps: 0,
    runners,
    traces,
    crossings: [],
    road: [],
    random: randomFrom(seed),
  };
  writeDown(field);
  return field;
}

export function createRunner(carIdx: number, cars: number): Runner {
  const { firstStallM, lastStallM } = CIRCUIT.pitLane;
  return {
    carIdx,
    progress: 0,
    rate: 0,
    place: PLACE.track,
    aside: 0,
    asideSpeed: 0,
    cleanRate: 1,
    compound: 0,
    tyreLaps: 0,
    stops: [],
    incidents: [],
    stoodSince: 0,
    leaveAt: Number.POSITIVE_INFINITY,
    isLeaving: false,
    stallAt: secondsTo(firstStallM + ((lastStallM - firstStallM) * carIdx) / (cars + 1)),
    finished: false,
    retired: false,
    limit: Number.POSITIVE_INFINITY,
    order: undefined,
    bid: undefined,
    incident: undefined,
    nextRate: 0,
    lapAt: 0,
    phase: carIdx * 2.4,
  };
}

export function step(field: Field, rules: Rules): void {
  const { runners } = field;
  for (const runner of runners) runner.lapAt = wrap(runner.progress, LAP_S);
  sortRoad(field);
  for (let i = 0; i < field.road.length; i++) driveOnRoad(field, rules, i);
  for (const runner of runners) {
    if (runner.place === PLACE.pitLane) driveInPitLane(field, runner);
    else if (runner.place === PLACE.stall || runner.place === PLACE.gone) stand(field, rules, runner);
  }
  for (const runner of runners) move(field, rules, runner);
  field.time += STEP_S;
  field.steps++;
  writeDown(field);
}

/** The lap a car is on, 1 for the first. */
export function lapOf(runner: Runner): number {
  return Math.floor(runner.progress / LAP_S) + 1;
}

function isOnRoad(runner: Runner): boolean {
  return runner.place === PLACE.track || runner.place === PLACE.offTrack;
}

// The order changes little from step to step, which makes an insertion sort the quickest.
function sortRoad(field: Field): void {
  const road = field.road.filter(isOnRoad);
  if (road.length < field.runners.length) {
    const known = new Set(road);
    for (const runner of field.runners) if (isOnRoad(runner) && !known.has(runner)) road.push(runner);
  }
  for (let i = 1; i < road.length; i++) {
    const runner = road[i]!;
    let k = i - 1;
    while (k >= 0 && road[k]!.lapAt < runner.lapAt) {
      road[k + 1] = road[k]!;
      k--;
    }
    road[k + 1] = runner;
  }
  field.road = road;
}

function driveOnRoad(field: Field, rules: Rules, roadIndex: number): void {
  const runner = field.road[roadIndex]!;
  const { time, road } = field;
  if (runner.order !== undefined) {
    runner.nextRate = towards(runner.rate, runner.order, 0.2);
    return;
  }
  startIncident(runner, time);
  if (runner.incident) {
    driveIncident(runner, time);
    return;
  }

  let wanted = runner.cleanRate * (1 + 0.004 * Math.sin(runner.progress * 0.33 + runner.phase));
  const beside = rules.abreast ? road[(roadIndex - 1 + road.length) % road.length] : undefined;
  const ahead = carAhead(road, roadIndex, runner.bid?.target ?? beside);
  const gap = ahead ? wrap(ahead.lapAt - runner.lapAt, LAP_S) : Number.POSITIVE_INFINITY;

  if (!rules.neutral && !rules.abreast && !runner.finished) {
    const straight = isWithin(PASSING_STRAIGHTS, runner.lapAt);
    // The wake pulls along on the straights and unsettles the car in the corners.
    if (gap < 1.3) wanted *= 1 + (straight ? 0.012 : -0.004) * (1 - gap / 1.3);
    if (!runner.bid && ahead && gap < 0.8) considerBid(field, runner, ahead, gap, roadIndex);
  } else if (rules.neutral) {
    runner.bid = undefined;
  }
  if (runner.bid) wanted = driveBid(runner, runner.bid, time, wanted);
  if (ahead) wanted = Math.min(wanted, Math.max(0.2, ahead.rate + (gap - rules.closestS) * 0.3));
  wanted = Math.min(wanted, runner.limit);
  runner.nextRate = towards(runner.rate, wanted, wanted < runner.rate ? 0.12 : 0.08);
}

function carAhead(road: readonly Runner[], index: number, except: Runner | undefined): Runner | undefined {
  const runner = road[index]!;
  for (let k = 1; k < road.length; k++) {
    const other = road[(index - k + road.length) % road.length]!;
    if (other === except || other.incident) continue;
    // Two cars side by side are not behind each other.
    if (other.bid?.target === runner) continue;
    return other;
  }
  return undefined;
}

function considerBid(field: Field, runner: Runner, ahead: Runner, gap: number, roadIndex: number): void {
  if (ahead.bid || ahead.finished || ahead.order !== undefined) return;
  // Slower classes, lapped cars and those on a slow lap make room.
  const lapping = ahead.cleanRate < runner.cleanRate - 0.03 || ahead.progress < runner.progress - LAP_S / 2;
  const straights = lapping ? LAPPING_STRAIGHTS : PASSING_STRAIGHTS;
  const straight = straights.find(({ from }) => isJustPast(runner, from));
  if (!straight) return;
  const room = roomAhead(field.road, roadIndex, ahead);
  if (room < 0.4 && !lapping) return;

  const advantageS = (runner.cleanRate - ahead.cleanRate) * LAP_S;
  const chance = lapping ? 1 : Math.min(0.85, Math.max(0.03, 0.16 + 0.3 * advantageS));
  const draw = field.random();
  if (draw > chance + 0.06) return;
  const seconds = lapping ? Math.max(9, straight.seconds) : straight.seconds;
  runner.bid = {
    target: ahead,
    side: field.random() < 0.68 ? straight.inside : -straight.inside,
    boost: Math.min(0.1, (gap + 0.3) / (seconds - 1)),
    until: field.time + seconds + 3,
    succeeds: draw <= chance,
  };
}

function driveBid(runner: Runner, bid: Bid, time: number, wanted: number): number {
  const lead = wrap(runner.lapAt - bid.target.lapAt + LAP_S / 2, LAP_S) - LAP_S / 2;
  const over = !isOnRoad(bid.target) || bid.target.incident !== undefined;
  if (over || lead > 0.28 || lead < -1.5) {
    runner.bid = undefined;
    return wanted;
  }
  if (time > bid.until) bid.succeeds = false;
  if (bid.succeeds) return Math.max(wanted, bid.target.rate + bid.boost);
  // Alongside, but not past: the car tucks in again behind the one it could not pass.
  if (time > bid.until - 5) {
    if (lead < -0.25) runner.bid = undefined;
    return Math.min(wanted, bid.target.rate - 0.05);
  }
  return Math.min(Math.max(wanted, bid.target.rate + bid.boost), bid.target.rate + (-0.04 - lead) * 0.3);
}

function startIncident(runner: Runner, time: number): void {
  const next = runner.incidents[0];
  if (!next || runner.incident) return;
  const at = (next.lap - 1) * LAP_S + secondsTo(next.atM);
  if (runner.progress < at) return;
  runner.incidents.shift();
  runner.bid = undefined;
  runner.incident = {
    phases: next.phases,
    index: 0,
    until: time + next.phases[0]!.seconds,
    retires: next.retires ?? false,
  };
}

function driveIncident(runner: Runner, time: number): void {
  const incident = runner.incident!;
  if (time >= incident.until) {
    incident.index++;
    const next = incident.phases[incident.index];
    if (!next) {
      runner.incident = undefined;
      runner.place = incident.retires ? PLACE.gone : PLACE.track;
      runner.retired = incident.retires;
      runner.nextRate = incident.retires ? 0 : runner.rate;
      return;
    }
    incident.until = time + next.seconds;
  }
  const phase = incident.phases[incident.index]!;
  runner.place = phase.offTrack ? PLACE.offTrack : PLACE.track;
  runner.nextRate = towards(runner.rate, phase.rate, phase.rate < runner.rate ? 0.3 : 0.12);
}

function driveInPitLane(field: Field, runner: Runner): void {
  const stop = runner.stops[0];
  const cruise = PIT.speed / speedAt(metresAt(runner.lapAt));
  const toStall = wrap(runner.stallAt - runner.lapAt + LAP_S / 2, LAP_S) - LAP_S / 2;
  if (stop && !runner.isLeaving && toStall > -0.05) {
    runner.nextRate = towards(runner.rate, Math.min(cruise, toStall * 0.7), 0.3);
    if (toStall < 0.02 || (toStall < 0.1 && runner.rate < 0.02)) {
      runner.nextRate = 0;
      runner.place = PLACE.stall;
      runner.stoodSince = field.time;
      runner.leaveAt = Math.max(field.time + stop.standS, stop.notBefore ?? 0);
    }
    return;
  }
  runner.nextRate = towards(runner.rate, cruise, 0.12);
  const pastExit = wrap(runner.lapAt - PIT.exit, LAP_S);
  if (pastExit < 5) {
    runner.place = PLACE.track;
    runner.isLeaving = false;
  }
}

const GARAGE_AFTER_S = 12;

function stand(field: Field, rules: Rules, runner: Runner): void {
  runner.nextRate = 0;
  const stop = runner.stops[0];
  if (!stop || runner.retired) return;
  const left = runner.leaveAt - field.time;
  if (left > 0) {
    const isAbandoned = field.time - runner.stoodSince > GARAGE_AFTER_S && left > GARAGE_AFTER_S;
    runner.place = stop.garage && isAbandoned ? PLACE.gone : PLACE.stall;
    return;
  }
  runner.stops.shift();
  runner.compound = stop.compound;
  runner.tyreLaps = 0;
  runner.isLeaving = true;
  runner.place = PLACE.pitLane;
  runner.cleanRate = LAP_S / rules.lapTimeS(runner, lapOf(runner));
}

function move(field: Field, rules: Rules, runner: Runner): void {
  const from = runner.progress;
  const to = from + ((runner.rate + runner.nextRate) / 2) * STEP_S;
  const lap = Math.floor(from / LAP_S);
  if (Math.floor(to / LAP_S) > lap && to >= 0) {
    const time = field.time + secondsUntil((lap + 1) * LAP_S - from, runner.rate, runner.nextRate);
    const inPitLane = runner.place === PLACE.pitLane;
    if (!runner.finished) field.crossings.push({ carIdx: runner.carIdx, lap: lap + 1, time, inPitLane });
    runner.tyreLaps++;
    runner.cleanRate = LAP_S / rules.lapTimeS(runner, lap + 2);
  }
  const stop = runner.stops[0];
  if (stop && runner.place === PLACE.track && lap + 1 >= stop.lap) {
    if (runner.lapAt < PIT.entry && wrap(to, LAP_S) >= PIT.entry) {
      runner.place = PLACE.pitLane;
      runner.bid = undefined;
      runner.incident = undefined;
    }
  }
  runner.progress = to;
  runner.rate = runner.nextRate;
  steer(runner);
}

/** Time within a step until the car has driven that far, its speed changing evenly from one rate to the other. */
function secondsUntil(distance: number, rate: number, nextRate: number): number {
  const change = (nextRate - rate) / STEP_S;
  const root = Math.sqrt(Math.max(0, rate * rate + 2 * change * distance));
  return Math.min(STEP_S, (2 * distance) / (rate + root));
}

// Each car heads for a place across the road as if held there by a spring without bounce.
const ASIDE_SPRING = 1.4;
const ASIDE_DECAY = Math.exp(-ASIDE_SPRING * STEP_S);

function steer(runner: Runner): void {
  let heading = 0.45 * Math.sin(runner.progress / 3 + runner.phase);
  if (runner.bid) heading = 2.2 * runner.bid.side;
  if (runner.place === PLACE.offTrack) heading = 8;
  const off = runner.aside - heading;
  const pull = runner.asideSpeed + ASIDE_SPRING * off;
  runner.aside = heading + (off + pull * STEP_S) * ASIDE_DECAY;
  runner.asideSpeed = (runner.asideSpeed - ASIDE_SPRING * pull * STEP_S) * ASIDE_DECAY;
}

function writeDown(field: Field): void {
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

function roomAhead(road: readonly Runner[], index: number, ahead: Runner): number {
  const next = carAhead(road, (index - 1 + road.length) % road.length, undefined);
  return next && next !== ahead ? wrap(next.lapAt - ahead.lapAt, LAP_S) : Number.POSITIVE_INFINITY;
}

interface PassingStraight {
  from: number;
  seconds: number;
  /** The side to which the corner at its end turns: 1 left, -1 right. */
  inside: number;
}

function passingStraights(minimumM: number): PassingStraight[] {
  const found: PassingStraight[] = [];
  const { sections } = CIRCUIT;
  let atM = 0;
  sections.forEach((section, i) => {
    const before = sections[(i - 1 + sections.length) % sections.length]!;
    // The line lies within a straight, which therefore begins at the end of the list.
    const joined = i === sections.length - 1 ? sectionLengthM(sections[0]!) : 0;
    const lengthM = sectionLengthM(section) + joined;
    if (!isCorner(section) && isCorner(before) && lengthM >= minimumM) {
      const corner = sections[(i + (joined ? 2 : 1)) % sections.length]!;
      const from = secondsTo(atM);
      const seconds = wrap(secondsTo((atM + lengthM) % LAP_LENGTH_M) - from, LAP_S);
      found.push({ from, seconds, inside: isCorner(corner) && corner.turn < 0 ? 1 : -1 });
    }
    atM += sectionLengthM(section);
  });
  return found;
}

function isWithin(straights: readonly PassingStraight[], lapAt: number): boolean {
  return straights.some(({ from, seconds }) => wrap(lapAt - from, LAP_S) < seconds);
}

function isJustPast(runner: Runner, point: number): boolean {
  return wrap(runner.lapAt - point, LAP_S) < runner.rate * STEP_S;
}

function towards(value: number, wanted: number, changePerSecond: number): number {
  const most = changePerSecond * STEP_S;
  return value + Math.max(-most, Math.min(most, wanted - value));
}
