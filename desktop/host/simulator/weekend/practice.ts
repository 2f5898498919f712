// Practice and qualifying: cars come out of the garage for a few laps, and go in again.

import { SESSION_FLAG_BITS as FLAG, SESSION_STATES } from "../../../../contract/telemetry";
import { type Departure, firstStop, withDepartures } from "./departures";
import { step } from "./drive";
import { type Entry, TOURING } from "./entries";
import { createField, createRunner, PLACE, type Rules, type Runner, type Stop } from "./field";
import type { Lap } from "./lap";
import { randomFrom } from "./random";
import {
  longerOn,
  type Mark,
  type Plan,
  PRACTICE,
  type QUALIFYING,
  recordOf,
  type SessionRecord,
} from "./session";

/** From the end of the session's time to the next session: the last cars finish their lap and come in. */
const RETURN_TO_PITS_S = 150;

interface Programme {
  seed: number;
  /** Seconds a lap that the track gains until the end. */
  trackGainS: number;
  /** In a session of the usual length. */
  runs(carIdx: number, random: () => number): Run[];
}

interface Run {
  leavesAt: number;
  /** Fast laps between the one out of the pits and the one back in. */
  laps: number;
  compound: number;
}

const PRACTICE_RUNS: Programme = {
  seed: 311,
  trackGainS: 0.3,
  runs: (carIdx, random) => {
    const first = 6 + random() * 200;
    return [
      { leavesAt: first, laps: 3 + (carIdx % 3), compound: 2 - (carIdx % 2) },
      { leavesAt: 640 + random() * 230, laps: 2 + (carIdx % 4), compound: carIdx % 2 },
    ];
  },
};

const QUALIFYING_RUNS: Programme = {
  seed: 253,
  trackGainS: 0.9,
  runs: (carIdx, random) => {
    // Two cars never leave the garage: one of the quickest has to race from far behind.
    if (carIdx === 8 || carIdx === 29) return [];
    return [
      { leavesAt: 5 + random() * 70, laps: 1 + (carIdx % 2), compound: 0 },
      { leavesAt: 420 + random() * 100, laps: 3, compound: 0 },
    ];
  },
};

type TimedSession = typeof PRACTICE | typeof QUALIFYING;

/** From the session's beginning to that of the next one. */
export const timedSpanS = (lap: Lap, { seconds }: TimedSession): number =>
  seconds + Math.round(RETURN_TO_PITS_S * longerOn(lap));

export function* planTimed(on: Lap, session: TimedSession, entries: readonly Entry[]): Plan {
  const programme = session.num === PRACTICE.num ? PRACTICE_RUNS : QUALIFYING_RUNS;
  const durationS = timedSpanS(on, session);
  const { seed } = programme;
  const random = randomFrom(seed);
  const rules: Rules = {
    neutral: false,
    abreast: false,
    closestS: 0.45,
    lapTimeS(runner, lap) {
      const { carClass, deficitS, singleLapS } = entries[runner.carIdx - 1]!;
      const base = (carClass === TOURING ? 90.1 : 85.2) + deficitS - singleLapS;
      if (runner.tyreLaps === 0 || lap >= (runner.stops[0]?.lap ?? 0)) return base * 1.13 * on.stretch;
      const share = Math.min(1, field.time / session.seconds);
      const form = (random() + random() - 0.8) * 0.45;
      const compoundS = [0, 0.5, 0.9][runner.compound]!;
      return (base + compoundS - programme.trackGainS * share + form) * on.stretch;
    },
  };
  const runners = entries.map(({ carIdx }) => {
    const runner = createRunner(on, carIdx, entries.length);
    runner.progress = runner.stallAt;
    runner.place = PLACE.gone;
    const runs = programme.runs(carIdx, random);
    planRuns(
      runner,
      runs.map((run) => ({ ...run, leavesAt: run.leavesAt * longerOn(on) })),
    );
    return runner;
  });
  const field = createField(on, runners, durationS, seed);
  let allFinishedAt = Number.POSITIVE_INFINITY;
  let seen = 0;
  while (field.time < durationS - 1) {
    step(field, rules);
    yield;
    if (field.time < session.seconds) continue;
    for (; seen < field.crossings.length; seen++) {
      const { carIdx, time, lap } = field.crossings[seen]!;
      if (time >= session.seconds) finish(runners[carIdx - 1]!, lap);
    }
    for (const runner of runners) if (isParked(runner)) finish(runner, 0);
    if (allFinishedAt > field.time && runners.every(({ finished }) => finished)) allFinishedAt = field.time;
  }
  const marks: Mark[] = [
    { time: 0, state: SESSION_STATES.racing, flags: FLAG.startHidden | FLAG.green },
    { time: 15, state: SESSION_STATES.racing, flags: FLAG.startHidden },
    { time: session.seconds, state: SESSION_STATES.checkered, flags: FLAG.startHidden | FLAG.checkered },
    { time: allFinishedAt, state: SESSION_STATES.cooldown, flags: FLAG.startHidden | FLAG.checkered },
  ];
  const record = recordOf(field, entries, {
    ...session,
    durationS,
    marks,
    carFlags: [],
    grid: [],
  });
  return withDepartures(record, impatientDrivers(record));
}

/** After their first run some don't drive back to the pits, but leave the car where it is. In practice a few give up a quick lap. */
function impatientDrivers({ num, traces, entries, lap }: SessionRecord): Departure[] {
  const lapsBeforePits = num === PRACTICE.num ? 1.4 : 0.6;
  return entries.flatMap(({ carIdx }) => {
    const stop = carIdx % 3 === 1 ? firstStop(traces[carIdx]!) : undefined;
    return stop ? [{ carIdx, at: stop.inAt - lapsBeforePits * lap.seconds, until: stop.haltAt }] : [];
  });
}

/** Each stay in the garage is a stop; the first one began before the session. */
function planRuns(runner: Runner, runs: readonly Run[]): void {
  runner.stoodSince = Number.NEGATIVE_INFINITY;
  runner.leaveAt = runs[0]?.leavesAt ?? Number.POSITIVE_INFINITY;
  let lap = 0;
  for (const run of runs) {
    runner.stops.push({ lap, standS: 20, notBefore: run.leavesAt, compound: run.compound, garage: true });
    // One lap out of the pits, one back in.
    lap += run.laps + 2;
  }
  if (runs.length > 0) runner.stops.push(lastStop(lap));
}

function finish(runner: Runner, lap: number): void {
  runner.finished = true;
  runner.cleanRate = 0.85;
  runner.bid = undefined;
  runner.leaveAt = Number.POSITIVE_INFINITY;
  runner.stops = [lastStop(lap + 1)];
}

const lastStop = (lap: number): Stop => ({ lap, standS: 1e6, compound: 0, garage: true });

const isParked = ({ place }: Runner): boolean => place === PLACE.stall || place === PLACE.gone;
