// A showing on its way: how far it is at any moment of the page's clock. Live it runs with that clock, and stands still while
// another graphic has the region; in a replay it runs as the replay does.

import {
  DEFAULT_PRESENTATION_CAP_MS,
  elapsedAt,
  type MaybeClock,
  normalizePlaybackClock,
  type PlaybackClock,
  type RunningTime,
} from "../playback-clock";

export interface Moment<Content> {
  content: Content;
  /** Since the card began to come. */
  elapsedMs: number;
  /** Since it began to leave; null while it stays. */
  leavingMs: number | null;
}

export interface DrawnMoment<Content> extends Moment<Content> {
  /** Since the content came, for clocks on the card that run on until the next one. */
  sinceNewsMs: number;
  /** Of the showing's time against that of the page; 0 while it stands still. */
  speed: number;
}

export interface Run<Content> extends RunningTime {
  content: Content;
  /** Of the showing's own time; endless when only a later frame can tell. */
  leavesAtMs: number;
  /** Of the showing's own time: when its content came. */
  newsAtMs: number;
  /** A replay's. */
  clock?: PlaybackClock;
  /** In a replay it must not run on for long when no frame confirms it. By the page's clock. */
  pausesAtMs?: number;
}

/** The page's clock, and since when live time stands still, if it does. */
export interface PageTime {
  nowMs: number;
  heldSinceMs: number | null;
}

/** A card that another graphic has covered comes back only if it can still be read. */
const WORTH_RETURNING_MS = 1000;

export function liveRun<Content>(
  content: Content,
  { elapsedMs, leavesAtMs, nowMs }: { elapsedMs: number; leavesAtMs: number; nowMs: number },
): Run<Content> {
  return { content, elapsedMs, atMs: nowMs, leavesAtMs, newsAtMs: elapsedMs };
}

/** What a replayed frame shows, as far on as `elapsedMs`. */
export function replayedRun<Content>(
  moment: Moment<Content>,
  elapsedMs: number,
  clock: MaybeClock,
  nowMs: number,
): Run<Content> {
  const leavesAtMs = moment.elapsedMs - (moment.leavingMs ?? Number.NEGATIVE_INFINITY);
  const run = liveRun(moment.content, { elapsedMs, leavesAtMs, nowMs });
  const pausesAtMs = nowMs + DEFAULT_PRESENTATION_CAP_MS;
  return { ...run, clock: normalizePlaybackClock(clock), pausesAtMs };
}

export function momentOf<Content>(run: Run<Content>, time: PageTime): DrawnMoment<Content> {
  const { content, leavesAtMs, newsAtMs } = run;
  const elapsedMs = elapsedAt(run, lastMovedAt(run, time), Number.POSITIVE_INFINITY);
  return {
    content,
    elapsedMs,
    leavingMs: elapsedMs >= leavesAtMs ? elapsedMs - leavesAtMs : null,
    sinceNewsMs: elapsedMs - newsAtMs,
    speed: speedOf(run, time),
  };
}

/** Until when it has run. */
function lastMovedAt({ pausesAtMs }: Run<unknown>, { nowMs, heldSinceMs }: PageTime): number {
  return pausesAtMs === undefined ? (heldSinceMs ?? nowMs) : Math.min(nowMs, pausesAtMs);
}

function speedOf({ clock, pausesAtMs }: Run<unknown>, { nowMs, heldSinceMs }: PageTime): number {
  if (!clock) return heldSinceMs === null ? 1 : 0;
  return nowMs < pausesAtMs! ? clock.speed : 0;
}

export function isWorthReturning(run: Run<unknown>, time: PageTime): boolean {
  return run.leavesAtMs - momentOf(run, time).elapsedMs >= WORTH_RETURNING_MS;
}

/** Live time goes on. What began during the pause has not run at all yet. */
export function passOverPause(run: Run<unknown>, heldSinceMs: number, nowMs: number): void {
  run.atMs += nowMs - Math.max(run.atMs, heldSinceMs);
}
