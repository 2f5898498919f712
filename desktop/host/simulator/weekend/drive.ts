// Moves a field of cars round the circuit step by step and writes down where each one was. Sessions decide what the
// cars are told to do; how they follow, slipstream, pass and stop is the same in all of them.

import { type Field, PLACE, type Rules, type Runner, writeDown } from "./field";
import { wrap } from "./lap";
import { bidRate, CORRECTION, considerBid, isOnPassingStraight, letsBy } from "./passing";
import { driveInPitLane, passesPitEntry, pitApproachRate, stand } from "./pit-lane";
import { STEP_S, secondsUntil, towards } from "./trace";

/** Closer than this, two cars are beside each other. Whoever is faster will be in so many seconds. */
const BESIDE_S = 0.22;
const SOON_BESIDE_S = 2.5;
/** Whoever is so far from the line of another has a side of his own. */
const OWN_SIDE_M = 1.2;
/** How far back the air behind a car is felt, and what it is worth: it pulls along on the straights and unsettles in the corners. */
const WAKE_S = 1.3;
const SLIPSTREAM = 0.012;
const DIRTY_AIR = -0.004;
/** Nobody drives evenly: by so much now faster and now slower, and from one to the other and back in 19 seconds. */
const UNEVEN = 0.004;
const UNEVEN_WAVE = 0.33;
/** However close the car ahead, nobody stops behind it. */
const SLOWEST_IN_LINE = 0.2;

/** How much a rate can change in a second. */
const CHANGES = Object.freeze({
  byOrder: 0.2,
  intoPits: 0.4,
  slower: 0.12,
  faster: 0.08,
  intoTrouble: 0.3,
  outOfTrouble: 0.12,
});

export function step(field: Field, rules: Rules): void {
  const { runners, lap } = field;
  for (const runner of runners) runner.lapAt = wrap(runner.progress, lap.seconds);
  sortRoad(field);
  for (let i = 0; i < field.road.length; i++) driveOnRoad(field, rules, i);
  for (let i = 0; i < field.road.length && !rules.alone; i++) keepApart(field, i);
  for (const runner of runners) {
    if (runner.place === PLACE.pitLane) driveInPitLane(field, runner);
    else if (runner.place === PLACE.stall || runner.place === PLACE.gone) stand(field, rules, runner);
  }
  for (const runner of runners) move(field, rules, runner);
  field.time += STEP_S;
  field.steps++;
  writeDown(field);
}

function isOnRoad(runner: Runner): boolean {
  return runner.place === PLACE.track || runner.place === PLACE.offTrack;
}

// The order changes little from step to step, which makes an insertion sort the quickest.
function sortRoad(field: Field): void {
  const { road, runners } = field;
  let onRoad = 0;
  for (const runner of runners) if (isOnRoad(runner)) onRoad++;
  if (onRoad !== road.length || !road.every(isOnRoad)) {
    const known = new Set(road);
    field.road = [...road, ...runners.filter((runner) => !known.has(runner))].filter(isOnRoad);
    sortRoad(field);
    return;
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
}

function driveOnRoad(field: Field, rules: Rules, roadIndex: number): void {
  const runner = field.road[roadIndex]!;
  const pitRate = pitApproachRate(field, runner);
  runner.isComingIn = pitRate !== undefined;
  if (runner.order !== undefined) runner.nextRate = towards(runner.rate, runner.order, CHANGES.byOrder);
  else if (runner.incident) driveIncident(runner, field.time);
  else followAndPass(field, rules, roadIndex);
  if (pitRate !== undefined && pitRate < runner.nextRate) {
    runner.nextRate = towards(runner.rate, pitRate, CHANGES.intoPits);
  }
}

function followAndPass(field: Field, rules: Rules, roadIndex: number): void {
  const { road } = field;
  const runner = road[roadIndex]!;
  let wanted = runner.cleanRate * (1 + UNEVEN * Math.sin(runner.progress * UNEVEN_WAVE + runner.phase));
  if (rules.neutral || rules.abreast || runner.finished) runner.bid = undefined;
  else wanted = race(field, rules, roadIndex, wanted);
  const beside = rules.abreast ? road[(roadIndex - 1 + road.length) % road.length] : undefined;
  const ahead = carAhead(field, rules, roadIndex, beside);
  if (ahead) {
    const gap = wrap(ahead.lapAt - runner.lapAt, field.lap.seconds);
    const following = ahead.rate + (gap - rules.closestS) * CORRECTION;
    wanted = Math.min(wanted, Math.max(SLOWEST_IN_LINE, following));
  }
  wanted = Math.min(wanted, runner.limit, runner.yieldRate);
  runner.yieldRate = Number.POSITIVE_INFINITY;
  runner.nextRate = towards(runner.rate, wanted, wanted < runner.rate ? CHANGES.slower : CHANGES.faster);
}

/** Two cars at the same place on the road need one half of it each. */
function keepApart({ road, lap }: Field, index: number): void {
  const runner = road[index]!;
  // The marshals have given it a column of its own.
  if (runner.order !== undefined) return;
  const ahead = road[(index - 1 + road.length) % road.length]!;
  const closing = Math.max(0, runner.rate - ahead.rate) * SOON_BESIDE_S;
  if (ahead === runner || wrap(ahead.lapAt - runner.lapAt, lap.seconds) > BESIDE_S + closing) return;
  const apart = runner.aside - ahead.aside;
  const taken = ahead.bid?.side || ahead.pushed;
  // Whoever is on a side of his own stays there.
  const free = Math.abs(apart) > OWN_SIDE_M ? Math.sign(apart) : -taken || Math.sign(apart) || 1;
  const side = runner.bid?.side || free;
  runner.pushed ||= side;
  if (runner.bid) ahead.pushed = -side;
  else ahead.pushed ||= -side;
}

/** What the car ahead does to this one's speed: its wake, and the wish to pass it. */
function race(field: Field, rules: Rules, roadIndex: number, cleanRate: number): number {
  const runner = field.road[roadIndex]!;
  const passing = runner.bid && bidRate(field, runner, runner.bid);
  if (passing !== undefined) return passing;
  runner.bid = undefined;
  const ahead = carAhead(field, rules, roadIndex, undefined);
  if (!ahead) return cleanRate;
  runner.bid = considerBid(field, runner, ahead, rules.closestS);
  const gap = wrap(ahead.lapAt - runner.lapAt, field.lap.seconds);
  if (gap > WAKE_S) return cleanRate;
  const wake = isOnPassingStraight(field, runner.lapAt) ? SLIPSTREAM : DIRTY_AIR;
  return cleanRate * (1 + wake * (1 - gap / WAKE_S));
}

/** The next car on the road that is in this one's way. */
function carAhead(field: Field, rules: Rules, index: number, beside: Runner | undefined): Runner | undefined {
  const road = rules.alone ? [] : field.road;
  const runner = field.road[index]!;
  const { bid } = runner;
  for (let k = 1; k < road.length; k++) {
    const other = road[(index - k + road.length) % road.length]!;
    if (other === beside || other.incident || other.isComingIn) continue;
    // Two cars side by side are not behind each other.
    if (other === bid?.target || other.bid?.target === runner) continue;
    if (bid?.isLetBy && letsBy(field, other, runner)) continue;
    return other;
  }
  return undefined;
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
  const change = phase.rate < runner.rate ? CHANGES.intoTrouble : CHANGES.outOfTrouble;
  runner.nextRate = towards(runner.rate, phase.rate, change);
}

function move(field: Field, rules: Rules, runner: Runner): void {
  const from = runner.progress;
  const to = from + ((runner.rate + runner.nextRate) / 2) * STEP_S;
  const lapS = field.lap.seconds;
  const lap = Math.floor(from / lapS);
  if (Math.floor(to / lapS) > lap && to >= 0) {
    const time = field.time + secondsUntil((lap + 1) * lapS - from, runner.rate, runner.nextRate);
    const inPitLane = runner.place === PLACE.pitLane;
    if (!runner.finished) field.crossings.push({ carIdx: runner.carIdx, lap: lap + 1, time, inPitLane });
    runner.tyreLaps++;
    runner.cleanRate = lapS / rules.lapTimeS(runner, lap + 2);
  }
  if (runner.place === PLACE.track && passesPitEntry(field, runner, wrap(to, lapS))) {
    runner.place = PLACE.pitLane;
    runner.bid = undefined;
    runner.incident = undefined;
  }
  runner.progress = to;
  runner.rate = runner.nextRate;
  steer(runner);
}

// Each car heads for a place across the road as if held there by a spring without bounce.
const BESIDE_M = 2.2;
const OUT_OF_THE_WAY_M = 6;
/** To the right of the racing line. */
const PIT_LANE_M = 7;
/** No line is driven twice: at full speed it wanders by so much. */
const WANDERS_M = 0.45;
const ASIDE_SPRING = 1.4;
const ASIDE_DECAY = Math.exp(-ASIDE_SPRING * STEP_S);

function steer(runner: Runner): void {
  let heading = runner.column + WANDERS_M * runner.rate * Math.sin(runner.progress / 3 + runner.phase);
  if (runner.bid) heading = BESIDE_M * runner.bid.side;
  else if (runner.pushed) heading = BESIDE_M * runner.pushed;
  if (runner.incident) heading = OUT_OF_THE_WAY_M;
  if (runner.isComingIn || runner.place === PLACE.pitLane || runner.place === PLACE.stall)
    heading = -PIT_LANE_M;
  runner.pushed = 0;
  const off = runner.aside - heading;
  const pull = runner.asideSpeed + ASIDE_SPRING * off;
  runner.aside = heading + (off + pull * STEP_S) * ASIDE_DECAY;
  runner.asideSpeed = (runner.asideSpeed - ASIDE_SPRING * pull * STEP_S) * ASIDE_DECAY;
}
