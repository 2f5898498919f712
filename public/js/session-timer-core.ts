// The clock in the tower's header. The simulator's remaining time turns to zero or less at the chequered flag, while
// practice and qualifying still run on.
import type { SessionMode } from "../../contract/positions";
import { SESSION_STATES } from "../../contract/telemetry";

interface SessionTimes {
  mode: SessionMode | string | null;
  sessionState: unknown;
  /** Seconds, as the simulator reports them. */
  rawRemain: unknown;
  sessionTime: unknown;
  sessionTimeTotal: unknown;
  /** What the clock showed last. */
  previous: unknown;
}

/** A clock that goes on is so much lower or higher with the next message at most. */
const MOST_PASSED_S = 10;
const MOST_GAINED_S = 2;

/** Accepts the simulator's number or its name in any spelling ("get_in_car"). */
export function normalizeSessionState(value: unknown, otherwise: number = SESSION_STATES.invalid): number {
  const code = Number(value ?? otherwise);
  if (Number.isFinite(code)) return code;
  const name = String(value)
    .replace(/[^A-Za-z]/g, "")
    .toLowerCase();
  return Object.hasOwn(SESSION_STATES, name)
    ? SESSION_STATES[name as keyof typeof SESSION_STATES]
    : otherwise;
}

export function shouldFreezeSessionTimer(mode: unknown, state: unknown): boolean {
  return isRace(mode) && isFlagOut(state);
}

/** Seconds that remain; null when nobody knows. */
export function resolveSessionTimeRemain(times: SessionTimes): number | null {
  const rawRemain = numberOf(times.rawRemain);
  if (rawRemain > 0) return rawRemain;
  if (!isRace(times.mode) && isFlagOut(times.sessionState)) {
    const counted = numberOf(times.sessionTimeTotal) - numberOf(times.sessionTime);
    const previous = numberOf(times.previous);
    // Only while it goes on from what was shown: after a change of session the total belongs to another clock.
    const goesOn = counted >= previous - MOST_PASSED_S && counted <= previous + MOST_GAINED_S;
    if (counted > 0 && previous > 0 && goesOn) return counted;
  }
  return Number.isNaN(rawRemain) ? null : Math.max(0, rawRemain);
}

/** Seconds to show. A race that is over has none left. */
export function visibleSessionTime(shown: {
  mode: SessionMode | string | null;
  timeRemain: unknown;
  isCheckered?: boolean;
  raceOver?: boolean;
}): number {
  if (isRace(shown.mode) && (shown.isCheckered || shown.raceOver)) return 0;
  return Math.max(0, numberOf(shown.timeRemain) || 0);
}

function isRace(mode: unknown): boolean {
  return String(mode ?? "").toUpperCase() === "RACE";
}

function isFlagOut(state: unknown): boolean {
  return normalizeSessionState(state) >= SESSION_STATES.checkered;
}

function numberOf(value: unknown): number {
  const number = Number(value ?? Number.NaN);
  return Number.isFinite(number) ? number : Number.NaN;
}

const sessionTimer = Object.freeze({
  normalizeSessionState,
  resolveSessionTimeRemain,
  shouldFreezeSessionTimer,
  visibleSessionTime,
});

declare global {
  /** For the browser's console. */
  var TarvelSessionTimer: typeof sessionTimer;
}
globalThis.TarvelSessionTimer = sessionTimer;
