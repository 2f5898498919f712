// Presentation time: how far a card, a row move or a battle has come. Live it runs as time passes; in a replay it
// runs, stands still and jumps with the replay.
import type { PlaybackClock } from "../../contract/feed";

export type { PlaybackClock };

/** No clock means live. */
export type MaybeClock = Partial<PlaybackClock> | null | undefined;

export const LIVE_CLOCK: PlaybackClock = Object.freeze({ paused: false, speed: 1 });

/** Where a styled animation is placed so that it is already `-delayMs` into its run. */
export interface PresentationTiming {
  delayMs: number;
  durationMs: number;
  paused: boolean;
}

/** A page that stalled, or waited long for a snapshot, goes on where it was instead of leaping to the end. */
export const DEFAULT_PRESENTATION_CAP_MS = 500;

export function normalizePlaybackClock(clock?: MaybeClock): PlaybackClock {
  const speed = Math.max(0, finiteNumber(clock?.speed));
  const paused = clock?.paused === true || speed === 0;
  return { paused, speed: paused ? 0 : speed };
}

/** Changes when the replay is paused, resumed or given another speed, and only then. */
export function playbackClockSignature(clock?: MaybeClock): string {
  const { paused, speed } = normalizePlaybackClock(clock);
  return paused ? "paused:0" : `running:${speed}`;
}

export function boundedPlaybackElapsedMs(
  clock: MaybeClock,
  wallElapsedMs: number,
  capMs: number = Number.POSITIVE_INFINITY,
): number {
  const { paused, speed } = normalizePlaybackClock(clock);
  return paused ? 0 : capped(Math.max(0, finiteNumber(wallElapsedMs)) * speed, capMs);
}

export function playbackRate(clock: MaybeClock, fallback = 1): number {
  return clock ? normalizePlaybackClock(clock).speed : fallback;
}

export function advancePresentationMs(
  baseMs: number,
  wallElapsedMs: number,
  clock?: MaybeClock,
  capMs: number = DEFAULT_PRESENTATION_CAP_MS,
): number {
  const step = clock
    ? boundedPlaybackElapsedMs(clock, wallElapsedMs, capMs)
    : capped(Math.max(0, finiteNumber(wallElapsedMs)), capMs);
  return Math.max(0, finiteNumber(baseMs)) + step;
}

/** A place on a line of time, which runs on from there as its clock does. */
export interface RunningTime {
  elapsedMs: number;
  /** When it was there, by the page's own clock. */
  atMs: number;
  /** A replay's. */
  clock?: MaybeClock;
}

/** A replay says again and again where it is: without news it runs on for a moment only. */
export function elapsedAt(
  { elapsedMs, atMs, clock }: RunningTime,
  nowMs: number,
  longestMs = clock ? DEFAULT_PRESENTATION_CAP_MS : Number.POSITIVE_INFINITY,
): number {
  return advancePresentationMs(elapsedMs, nowMs - atMs, clock, longestMs);
}

export function remainingPresentationMs(durationMs: number, elapsedMs: number): number {
  return Math.max(0, finiteNumber(durationMs) - Math.max(0, finiteNumber(elapsedMs)));
}

/** Wall time until that much presentation time has passed: endless while the replay is paused. */
export function wallDelayForPresentation(remainingMs: number, clock?: MaybeClock): number {
  const rate = playbackRate(clock);
  return rate > 0 ? Math.max(0, finiteNumber(remainingMs)) / rate : Number.POSITIVE_INFINITY;
}

export function animationTimingForPresentation(
  elapsedMs: number,
  durationMs: number,
  clock?: MaybeClock,
): PresentationTiming {
  const duration = Math.max(0, finiteNumber(durationMs));
  const elapsed = Math.min(Math.max(0, finiteNumber(elapsedMs)), duration);
  const rate = playbackRate(clock);
  if (!(rate > 0)) return { delayMs: 0 - elapsed, durationMs: Math.max(1, duration), paused: true };
  return { delayMs: 0 - elapsed / rate, durationMs: Math.max(1, duration / rate), paused: false };
}

/** One motion at a moment, for whoever lets the browser play the rest of it. */
interface TransitionState {
  elapsedMs: number;
  remainingMs: number;
  /** Until its end: endless while the replay is paused. */
  wallDelayMs: number;
  css: PresentationTiming;
}

export function transitionState(elapsedMs: number, durationMs: number, clock?: MaybeClock): TransitionState {
  const elapsed = Math.min(Math.max(0, finiteNumber(elapsedMs)), Math.max(0, finiteNumber(durationMs)));
  const remainingMs = remainingPresentationMs(durationMs, elapsed);
  return {
    elapsedMs: elapsed,
    remainingMs,
    wallDelayMs: wallDelayForPresentation(remainingMs, clock),
    css: animationTimingForPresentation(elapsed, durationMs, clock),
  };
}

function capped(stepMs: number, capMs: number): number {
  return Math.min(stepMs, Math.max(0, finiteNumber(capMs, Number.POSITIVE_INFINITY)));
}

function finiteNumber(value: unknown, fallback = 0): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : fallback;
}
