// Into the pits, the stop, and out again.

import { type Field, lapOf, PLACE, type Rules, type Runner } from "./field";
import { type Lap, wrap } from "./lap";
import { progressAt, stepAt, type Trace, towards } from "./trace";

/** Reference seconds within which a car has just left the lane. */
const PAST_EXIT_S = 5;

const BRAKING = 0.35;
const TURN_IN_RATE = 0.55;
/** So much above the lane's limit a car may still turn in. */
const FASTER = 0.2;
/** Reference seconds before the pit lane at which a car that comes in leaves the others' line and brakes. */
const BRAKING_S = 2.4;
/** Reference seconds, which are short at the speed of the pit lane: about nine metres. */
const PIT_DISTANCE_S = 0.13;
/** Whoever is slower is about to stop. */
const KEEPS_MOVING = 0.15;
/** Share of the lane's limit, until the car ahead is further away. */
const FALLS_BACK = 0.6;
/** Reference seconds to the stall: there, near enough to stop where it is, and past it by too much. */
const AT_STALL_S = 0.02;
const NEAR_STALL_S = 0.1;
const MISSED_STALL_S = -0.05;
/** Of the usual speed. */
const STANDS_NEARLY = 0.02;
/** Rate for each reference second that is left to the stall. */
const INTO_STALL = 0.7;
/** How much the rate can change in a second. */
const BRAKES_BY = 0.3;
const SPEEDS_UP_BY = 0.12;

/** The speed that brings a car to the pit lane's limit just where that begins; undefined while it races. */
export function pitApproachRate(field: Field, runner: Runner): number | undefined {
  const left = field.lap.pitLane.entry - runner.lapAt;
  if (left < 0 || left > BRAKING_S || !isDueIn(field, runner)) return undefined;
  return entryRate(field.lap) + left * BRAKING;
}

function entryRate({ pitLane, circuit, speedAt }: Lap): number {
  return pitLane.speed / speedAt(circuit.pitLane.entryM);
}

/** Whoever was called in too late to brake goes round once more. */
export function passesPitEntry(field: Field, runner: Runner, lapAt: number): boolean {
  const { entry } = field.lap.pitLane;
  if (runner.lapAt >= entry || lapAt < entry || !isDueIn(field, runner)) return false;
  // Behind a slow corner nobody has to brake.
  return runner.rate < Math.max(TURN_IN_RATE, entryRate(field.lap) + FASTER);
}

function isDueIn(field: Field, runner: Runner): boolean {
  const stop = runner.stops[0];
  return stop !== undefined && lapOf(field, runner) >= stop.lap;
}

export function driveInPitLane(field: Field, runner: Runner): void {
  const { lap } = field;
  const stop = runner.stops[0];
  const cruise = lap.pitLane.speed / lap.speedAt(lap.metresAt(runner.lapAt));
  const toStall = wrap(runner.stallAt - runner.lapAt + lap.seconds / 2, lap.seconds) - lap.seconds / 2;
  if (stop && !runner.isLeaving && toStall > MISSED_STALL_S) {
    runner.nextRate = towards(runner.rate, Math.min(cruise, toStall * INTO_STALL), BRAKES_BY);
    if (toStall < AT_STALL_S || (toStall < NEAR_STALL_S && runner.rate < STANDS_NEARLY)) {
      runner.nextRate = 0;
      runner.place = PLACE.stall;
      runner.stoodSince = field.time;
      runner.leaveAt = Math.max(field.time + stop.standS, stop.notBefore ?? 0);
    }
    return;
  }
  const wanted = isFollowingInPitLane(field, runner) ? cruise * FALLS_BACK : cruise;
  runner.nextRate = towards(runner.rate, wanted, SPEEDS_UP_BY);
  const pastExit = wrap(runner.lapAt - lap.pitLane.exit, lap.seconds);
  if (pastExit < PAST_EXIT_S) {
    runner.place = PLACE.track;
    runner.isLeaving = false;
  }
}

/** Cars that stop turn out of the lane; one that keeps moving has to be followed. */
function isFollowingInPitLane(field: Field, runner: Runner): boolean {
  return field.runners.some(
    (other) =>
      other !== runner &&
      other.place === PLACE.pitLane &&
      other.rate > KEEPS_MOVING &&
      wrap(other.lapAt - runner.lapAt, field.lap.seconds) < PIT_DISTANCE_S,
  );
}

/** Reference seconds: about two metres. */
const STALL_REACH_S = 0.03;
/** Steps that a car needs to get out of its stall. */
const LEAVING_STEPS = 3;

/**
 * Where a car is at any moment. Steps are half a second apart, and every time in the pit lane would be a multiple of that
 * if the car didn't pass the lane's ends and its own stall in between.
 */
export function placeAt({ pitLane, seconds }: Lap, trace: Trace, time: number): number {
  const step = stepAt(trace, time);
  const place = trace.place[step]!;
  const isComingIn = place === PLACE.track && trace.place[step + 1] === PLACE.pitLane;
  if (place !== PLACE.pitLane && !isComingIn) return place;
  const progress = progressAt(trace, time);
  const lapAt = wrap(progress, seconds);
  if (isComingIn) return wrap(lapAt - pitLane.entry, seconds) < seconds / 2 ? PLACE.pitLane : PLACE.track;
  for (let near = Math.max(0, step - LEAVING_STEPS); near <= step + 1; near++) {
    const isStall = trace.place[near] === PLACE.stall;
    if (isStall && Math.abs(progress - trace.progress[near]!) < STALL_REACH_S) return PLACE.stall;
  }
  return wrap(lapAt - pitLane.exit, seconds) < PAST_EXIT_S ? PLACE.track : PLACE.pitLane;
}

/** Whoever stays for longer than this leaves his car, which then is nowhere until shortly before it goes on. */
const GARAGE_AFTER_S = 12;

export function stand(field: Field, rules: Rules, runner: Runner): void {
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
  runner.cleanRate = field.lap.seconds / rules.lapTimeS(runner, lapOf(field, runner));
}
