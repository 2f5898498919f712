// Where each car was at every step of a session, and between the steps.

/** Seconds between two steps of the computation. */
export const STEP_S = 0.5;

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

export function createTrace(steps: number): Trace {
  return {
    steps: 0,
    progress: new Float64Array(steps),
    rate: new Float32Array(steps),
    aside: new Float32Array(steps),
    asideSpeed: new Float32Array(steps),
    place: new Uint8Array(steps),
    compound: new Uint8Array(steps),
  };
}

/** Reference seconds driven by a moment. The speed changes evenly from one step to the next. */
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

/** Time within a step until the car has driven that far, its speed changing evenly from one rate to the other. */
export function secondsUntil(distance: number, rate: number, nextRate: number): number {
  const change = (nextRate - rate) / STEP_S;
  const root = Math.sqrt(Math.max(0, rate * rate + 2 * change * distance));
  return Math.min(STEP_S, (2 * distance) / (rate + root));
}

/** A value one step later, when it can change only so fast. */
export function towards(value: number, wanted: number, changePerSecond: number): number {
  const most = changePerSecond * STEP_S;
  return value + Math.max(-most, Math.min(most, wanted - value));
}
