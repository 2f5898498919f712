// What is written down of one session, before any of it is shown.

import type { Entry } from "./entries";
import type { Crossing, Field } from "./field";
import type { Lap } from "./lap";
import type { Trace } from "./trace";

/** A session of the weekend's timetable; it ends after a time or after a number of laps. */
export interface ScheduledSession {
  num: number;
  type: string;
  name: string;
  seconds?: number;
  laps?: number;
}

export const PRACTICE = { num: 0, type: "Practice", name: "PRACTICE", seconds: 1200 };
export const QUALIFYING = { num: 1, type: "Open Qualify", name: "QUALIFY", seconds: 720 };
export const RACE = { num: 2, type: "Race", name: "RACE", laps: 32 };
export type Timetable = readonly [typeof PRACTICE, typeof QUALIFYING, typeof RACE];

/** Half past four: whoever sees it for the first time sees it in good light. The sun is low when the race ends. */
const RACE_TIME_OF_DAY_S = 16.5 * 3600;
const BETWEEN_SESSIONS_S = 3600;

const LONE_QUALIFYING = "Lone Qualify";

/**
 * The race takes about as long on every circuit; on the shortest the cars are always in traffic. Where a lap takes longer,
 * so do the other sessions, or nobody would have a time. On ovals everybody qualifies alone.
 */
export function timetableOn(lap: Lap): Timetable {
  const seconds = (usual: number) => Math.round(usual * longerOn(lap));
  return [
    { ...PRACTICE, seconds: seconds(PRACTICE.seconds) },
    {
      ...QUALIFYING,
      type: lap.circuit.isOval ? LONE_QUALIFYING : QUALIFYING.type,
      seconds: seconds(QUALIFYING.seconds),
    },
    { ...RACE, laps: Math.max(3, Math.min(100, Math.round(RACE.laps / lap.stretch))) },
  ];
}

/** The lap at the same share of the race, when that has another number of laps than usual. */
export const lapInRaceOf = (laps: number, usualLap: number): number =>
  Math.max(1, Math.round((usualLap * laps) / RACE.laps));

/** How many times longer than usual a car needs to come home. */
export const longerOn = ({ stretch }: Lap): number => Math.max(1, stretch);

/** Seconds since midnight. */
export function timeOfDayAtStart({ num, lap }: Pick<SessionRecord, "num" | "lap">): number {
  return RACE_TIME_OF_DAY_S - (RACE.num - num) * BETWEEN_SESSIONS_S * longerOn(lap);
}

/** What race control did in a session. */
export interface Course extends ScheduledSession {
  /** Session time at which the next session begins. */
  durationS: number;
  /** In the order of time, the first at 0. */
  marks: readonly Mark[];
  carFlags: readonly CarFlag[];
  /** Race only: car indexes in the order of the grid. */
  grid: readonly number[];
  /** Race only: when the winner crossed the line. The session says that it is over before that. */
  wonAt?: number;
}

export interface SessionRecord extends Course {
  lap: Lap;
  entries: readonly Entry[];
  /** By car index; the pace car has one only where it drives. */
  traces: readonly (Trace | undefined)[];
  /** In the order of time. */
  crossings: readonly Crossing[];
  /** By car index, then by lap: when the car crossed the line that ends the lap. */
  lineTimes: readonly (readonly number[])[];
  mishaps: Field["mishaps"];
  /** Car indexes of those that did not see the end. */
  retired: readonly number[];
}

/** A session while it is computed, step by step: half a second of racing each. */
export type Plan = Generator<void, SessionRecord>;

/** From this moment on the session is in this state, and the marshals show these flags. */
export interface Mark {
  time: number;
  state: number;
  flags: number;
}

export interface CarFlag {
  carIdx: number;
  from: number;
  to: number;
  flag: number;
}

export function recordOf(field: Field, entries: readonly Entry[], course: Course): SessionRecord {
  const racers = new Set(entries.map(({ carIdx }) => carIdx));
  const crossings = field.crossings
    .filter(({ carIdx }) => racers.has(carIdx))
    .sort((one, other) => one.time - other.time);
  const traces: Trace[] = [];
  field.runners.forEach((runner, i) => {
    traces[runner.carIdx] = field.traces[i]!;
  });
  const retired = field.runners.filter((runner) => runner.retired).map(({ carIdx }) => carIdx);
  return {
    ...course,
    lap: field.lap,
    entries,
    traces,
    crossings,
    lineTimes: lineTimesOf(crossings),
    mishaps: field.mishaps,
    retired,
  };
}

export function lineTimesOf(crossings: readonly Crossing[]): SessionRecord["lineTimes"] {
  const times: number[][] = [];
  for (const { carIdx, lap, time } of crossings) (times[carIdx] ??= [])[lap] = time;
  return times;
}

export const isRace = (session: ScheduledSession): boolean => session.laps !== undefined;

/** Each driver has the road to himself, and sees nobody else. */
export const isLone = (session: ScheduledSession): boolean => session.type === LONE_QUALIFYING;

export function markAt(session: SessionRecord, time: number): Mark {
  let found = session.marks[0]!;
  for (const mark of session.marks) if (mark.time <= time) found = mark;
  return found;
}
