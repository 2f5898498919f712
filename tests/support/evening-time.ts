// The time of an evening, which only passes when told. What the PC's clock says is another matter: people and time servers set it.

import { vi } from "vitest";

export const FRAME_MS = 500;

export function holdTime(): void {
  vi.useFakeTimers({
    toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date", "performance"],
  });
  // Whoever looks more often than there are frames costs time, and sees nothing new.
  const { setInterval: repeat } = globalThis;
  const setInterval = (act: () => void, ms: number) => repeat(act, Math.max(ms, FRAME_MS));
  Object.assign(globalThis, { setInterval });
  // Pages that have lost their host come back after the same time on each evening.
  vi.spyOn(Math, "random").mockReturnValue(0.5);
}

let aheadMs = 0;

export function setClock(byMs: number): void {
  aheadMs += byMs;
  vi.setSystemTime(Date.now() + byMs);
}

/** For the next evening. */
export const putClockRight = () => setClock(-aheadMs);

/** A program that starts reads once what the clock says, and counts from there. */
export function startProgram(): void {
  const timeOrigin = Date.now() - performance.now();
  Object.defineProperty(performance, "timeOrigin", { value: timeOrigin, configurable: true });
}

interface HeldClock {
  now: number;
  timers: Record<string, { callAt: number }>;
}

/** All that is due until then waits, and comes at once. On air, the next frame is there sooner than anything else is due again. */
export function holdUp(forMs: number): void {
  const { clock } = setTimeout as unknown as { clock: HeldClock };
  for (const timer of Object.values(clock.timers)) timer.callAt = Math.max(timer.callAt, clock.now + forMs);
}
