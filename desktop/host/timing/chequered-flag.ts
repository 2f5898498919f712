// Who has finished. The flag falls for the winner at the line; everyone else finishes when crossing it after that, be
// it laps behind.

import { SESSION_FLAG_BITS, SESSION_STATES, type Telemetry } from "../../../contract/telemetry";
import type { Car } from "./car";
import type { TimedSession } from "./timed-session";

export interface ChequeredFlag {
  /** Session times, NaN before. */
  seenAt: number;
  fellAt: number;
}

/** The simulator may show the flag a moment after the winner has crossed the line. */
const SHOWN_LATE_S = 2;

export function createChequeredFlag(): ChequeredFlag {
  return { seenAt: Number.NaN, fellAt: Number.NaN };
}

export function isCheckered({ SessionState, SessionFlags }: Telemetry): boolean {
  return SessionState >= SESSION_STATES.checkered || (SessionFlags & SESSION_FLAG_BITS.checkered) !== 0;
}

export function followChequeredFlag(
  flag: ChequeredFlag,
  cars: readonly Car[],
  now: number,
  isShown: boolean,
): void {
  if (!isShown) return;
  if (Number.isNaN(flag.seenAt)) flag.seenAt = now;
  if (Number.isNaN(flag.fellAt)) {
    const wonAt = winnersCrossing(cars);
    if (wonAt >= flag.seenAt - SHOWN_LATE_S) flag.fellAt = wonAt;
  }
  for (const car of cars) {
    if (Number.isNaN(car.finishedAt) && car.progress.crossedLineAt >= flag.fellAt) {
      finish(car, car.progress.crossedLineAt);
    }
  }
}

/** For a host that was started after the flag had fallen: whoever has driven as many laps as the winner is in. */
export function assumeFinished({ flag, order, frame, roster }: TimedSession, now: number): void {
  flag.seenAt = flag.fellAt = now;
  for (const { entrant, progress } of order) {
    // On the way back to the pits the simulator counts on, the results don't.
    progress.wholeLaps = roster.results.get(entrant.carIdx)?.lapsComplete ?? progress.wholeLaps;
  }
  const isRaceOver = frame.SessionState >= SESSION_STATES.cooldown;
  const winnersLaps = lapsOfLeader(order);
  for (const car of order) {
    const { wholeLaps } = car.progress;
    const isRunning = roster.results.get(car.entrant.carIdx)?.isRunning ?? true;
    if (wholeLaps > 0 && isRunning && (wholeLaps === winnersLaps || isRaceOver)) finish(car, now);
  }
}

function finish(car: Car, at: number): void {
  car.finishedAt = at;
  car.progress.laps = car.progress.wholeLaps;
  car.isOut = false;
}

/** The first to complete as many laps as anybody has. */
function winnersCrossing(cars: readonly Car[]): number {
  const laps = lapsOfLeader(cars);
  let first = Number.POSITIVE_INFINITY;
  for (const { progress } of cars) {
    if (progress.wholeLaps === laps && progress.crossedLineAt < first) first = progress.crossedLineAt;
  }
  return Number.isFinite(first) ? first : Number.NaN;
}

function lapsOfLeader(cars: readonly Car[]): number {
  return cars.reduce((most, { progress }) => Math.max(most, progress.wholeLaps), 0);
}
