// Into the pits, the stop, and out again.

import { CIRCUIT } from "./circuit";
import { type Field, lapOf, PLACE, type Rules, type Runner } from "./field";
import { LAP_S, metresAt, secondsTo, speedAt, wrap } from "./lap";
import { progressAt, stepAt, type Trace, towards } from "./trace";

const PIT = {
  entry: secondsTo(CIRCUIT.pitLane.entryM),
  exit: secondsTo(CIRCUIT.pitLane.exitM),
  speed: CIRCUIT.pitLane.speedKmh / 3.6,
};

/** Reference seconds within which a car has just left the lane. */
const PAST_EXIT_S = 5;

const BRAKING = 0.35;
const TURN_IN_RATE = 0.55;
/** Reference seconds before the pit lane at which a car that comes in leaves the others' line and brakes. */
const BRAKING_S = 2.4;
/** Reference seconds, which are short at the speed of the pit lane: about nine metres. */
const PIT_DISTANCE_S = 0.13;

/** The speed that brings a car to the pit lane's limit just where that begins; undefined while it races. */
export function pitApproachRate(runner: Runner): number | undefined {
  const left = PIT.entry - runner.lapAt;
  if (left < 0 || left > BRAKING_S || !isDueIn(runner)) return undefined;
  return PIT.speed / speedAt(CIRCUIT.pitLane.entryM) + left * BRAKING;
}

/** Whoever was called in too late to brake goes round once more. */
export function passesPitEntry(runner: Runner, lapAt: number): boolean {
  return runner.lapAt < PIT.entry && lapAt >= PIT.entry && isDueIn(runner) && runner.rate < TURN_IN_RATE;
}

function isDueIn(runner: Runner): boolean {
  const stop = runner.stops[0];
  return stop !== undefined && lapOf(runner) >= stop.lap;
}

export function driveInPitLane(field: Field, runner: Runner): void {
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
  runner.nextRate = towards(runner.rate, isFollowingInPitLane(field, runner) ? cruise * 0.6 : cruise, 0.12);
  const pastExit = wrap(runner.lapAt - PIT.exit, LAP_S);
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
      other.rate > 0.15 &&
      wrap(other.lapAt - runner.lapAt, LAP_S) < PIT_DISTANCE_S,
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
export function placeAt(trace: Trace, time: number): number {
  const step = stepAt(trace, time);
  const place = trace.place[step]!;
  const isComingIn = place === PLACE.track && trace.place[step + 1] === PLACE.pitLane;
  if (place !== PLACE.pitLane && !isComingIn) return place;
  const progress = progressAt(trace, time);
  const lapAt = wrap(progress, LAP_S);
  if (isComingIn) return wrap(lapAt - PIT.entry, LAP_S) < LAP_S / 2 ? PLACE.pitLane : PLACE.track;
  for (let near = Math.max(0, step - LEAVING_STEPS); near <= step + 1; near++) {
    const isStall = trace.place[near] === PLACE.stall;
    if (isStall && Math.abs(progress - trace.progress[near]!) < STALL_REACH_S) return PLACE.stall;
  }
  return wrap(lapAt - PIT.exit, LAP_S) < PAST_EXIT_S ? PLACE.track : PLACE.pitLane;
}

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
  runner.cleanRate = LAP_S / rules.lapTimeS(runner, lapOf(runner));
}
