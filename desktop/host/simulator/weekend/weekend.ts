// The whole weekend: three sessions, each computed when somebody first asks for it.

import { type Entry, entryList, PROTOTYPE } from "./entries";
import { planPractice, planQualifying, TIMED_SESSION_SPANS_S } from "./practice";
import { planRace } from "./race";
import type { Plan, SessionRecord } from "./session";
import { standingsAt } from "./timesheet";

export interface Weekend {
  entries: readonly Entry[];
  session(num: number): SessionRecord;
  /** Does a little of the work that a session needs before it can be shown. All of it at once stops the pictures. */
  prepare(num: number): void;
}

/** Seconds from the weekend's first moment to the start of each session. */
export const SESSION_OFFSETS_S: readonly number[] = [
  0,
  TIMED_SESSION_SPANS_S[0],
  TIMED_SESSION_SPANS_S[0] + TIMED_SESSION_SPANS_S[1],
];

const STEPS_AT_ONCE = 10;

const weekends = new Map<number, Weekend>();

/** The same field always has the same weekend, so it is computed once for everybody. */
export function weekendOf(cars: number): Weekend {
  const known = weekends.get(cars);
  if (known) return known;
  const entries = entryList(cars);
  const sessions: SessionRecord[] = [];
  const begunPlans: Plan[] = [];
  const plans = [
    () => planPractice(entries),
    () => planQualifying(entries),
    () => planRace(entries, gridOf(weekend)),
  ];

  function goOn(num: number, steps: number): void {
    const begin = plans[num];
    if (!begin) throw new Error(`The simulated weekend has no session ${num}.`);
    for (let step = 0; step < steps && !sessions[num]; step++) {
      begunPlans[num] ??= begin();
      const { done, value } = begunPlans[num].next();
      if (done) sessions[num] = value;
    }
  }

  const weekend: Weekend = {
    entries,
    session(num) {
      goOn(num, Number.POSITIVE_INFINITY);
      return sessions[num]!;
    },
    prepare: (num) => goOn(num, STEPS_AT_ONCE),
  };
  weekends.set(cars, weekend);
  return weekend;
}

/** Class by class as they qualified; who has no time starts behind the class. */
function gridOf(weekend: Weekend): number[] {
  const qualifying = weekend.session(1);
  const order = standingsAt(qualifying, qualifying.durationS).map(({ carIdx }) => carIdx);
  const isPrototype = (carIdx: number) => weekend.entries[carIdx - 1]!.carClass === PROTOTYPE;
  return [...order.filter(isPrototype), ...order.filter((carIdx) => !isPrototype(carIdx))];
}
