// Drivers who leave their car in the middle of a lap, or lose their connection: it is gone from one moment to the next.

import { PLACE } from "./field";
import { isRace, lineTimesOf, type SessionRecord } from "./session";
import { STEP_S, stepAt, type Trace } from "./trace";

/** Session times. Infinity is for good. */
export interface Departure {
  carIdx: number;
  at: number;
  until: number;
  /** Only the connection falters: the car is where it would have been anyway when it comes back. */
  drivesOn?: boolean;
}

/** Everybody else drives as if the car were still there, which nobody notices in the pits or at the end of the field. */
export function withDepartures(session: SessionRecord, departures: readonly Departure[]): SessionRecord {
  for (const departure of departures) leave(session.traces[departure.carIdx]!, departure);
  const isGone = (carIdx: number, time: number) =>
    departures.some((one) => one.carIdx === carIdx && time > one.at && time < one.until);
  const crossings = session.crossings.filter(({ carIdx, time }) => !isGone(carIdx, time));
  const isRetirement = ({ until }: Departure) => isRace(session) && until === Number.POSITIVE_INFINITY;
  return {
    ...session,
    crossings,
    lineTimes: lineTimesOf(crossings),
    retired: [...session.retired, ...departures.filter(isRetirement).map(({ carIdx }) => carIdx)],
  };
}

function leave(trace: Trace, { at, until, drivesOn }: Departure): void {
  const from = stepAt(trace, at);
  const to = Math.min(trace.steps + 1, until / STEP_S);
  trace.place.fill(PLACE.gone, from, to);
  if (drivesOn) return;
  trace.progress.fill(trace.progress[from + 1]!, from + 1, to);
  trace.rate.fill(0, from + 1, to);
}

/** The car's first way into the pits and its halt there; undefined if it never came in. */
export function firstStop({ place, steps }: Trace): { inAt: number; haltAt: number } | undefined {
  let inStep: number | undefined;
  for (let step = 1; step <= steps; step++) {
    if (place[step] === PLACE.pitLane && place[step - 1] === PLACE.track) inStep = step;
    if (inStep && place[step] === PLACE.stall) return { inAt: inStep * STEP_S, haltAt: step * STEP_S };
  }
  return undefined;
}
