// Where one showing of the film is. Its clock stands until the film begins: when the host says so, or by itself as soon as everything is
// ready to be drawn. Then it runs as time passes, or as fast as the replay that shows the film again.

import type { IntroShow } from "../../../contract/feed";
import { serverTime } from "../common/server-time";
import { elapsedAt } from "../playback-clock";
import { clamp } from "../scene/numbers";

export class FilmClock {
  private isRunning = false;
  /** `setToMs` was the film's moment then. */
  private setAt = 0;

  constructor(
    private setToMs: number,
    public durationMs: number,
    /** Of the film's time against that of the page; 0 while a replay stands still. */
    public rate: number,
  ) {}

  get hasStarted(): boolean {
    return this.isRunning;
  }

  /** Runs from the moment to which it was set, as if it had only just been. */
  start(): void {
    this.isRunning = true;
    this.setAt = performance.now();
  }

  set(elapsedMs: number, rate: number): void {
    this.setToMs = elapsedMs;
    this.setAt = performance.now();
    this.rate = rate;
  }

  elapsedMs(now = performance.now()): number {
    if (!this.isRunning) return this.setToMs;
    const time = { elapsedMs: this.setToMs, atMs: this.setAt, clock: { speed: this.rate } };
    return Math.min(this.durationMs, elapsedAt(time, now, Number.POSITIVE_INFINITY));
  }
}

/** Where the film is when a page hears of it: who calls it up says since when it runs, a replay how far it had come. */
export function elapsedOf(show: Partial<IntroShow>, durationMs: number): number {
  const { elapsedMs, startedAt, remainingMs } = show;
  const leftMs = show._controlRemainingMs ?? remainingMs;
  if (!isKnown(elapsedMs) && isKnown(startedAt)) return clamp(serverTime() - startedAt, 0, durationMs);
  const sinceStartMs = isKnown(elapsedMs) ? elapsedMs : 0;
  const beforeEndMs = isKnown(leftMs) ? durationMs - Math.max(0, leftMs) : 0;
  return clamp(Math.max(sinceStartMs, beforeEndMs), 0, durationMs);
}

function isKnown(time: number | undefined): time is number {
  return Number.isFinite(time);
}
