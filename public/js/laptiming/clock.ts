// Between two frames of the simulator the clocks of the cards run on by themselves. Frames come in fits and starts, and a
// clock that took each one's time at once would step back or skip a tenth every now and then.

import { elapsedAt, LIVE_CLOCK, normalizePlaybackClock, type PlaybackClock } from "../playback-clock";

export interface FrameClock {
  /** Session time of the last frame. */
  heard: number;
  /** What the clocks went by when it came, on the page's own time. */
  sessionTime: number;
  heardAt: number;
  playback: PlaybackClock;
  /** So much faster or slower than that it runs, until it agrees with the frames. */
  catchUp: number;
}

const HELD: PlaybackClock = Object.freeze({ paused: true, speed: 0 });

export const STOPPED_CLOCK: FrameClock = Object.freeze({
  heard: 0,
  sessionTime: 0,
  heardAt: 0,
  playback: HELD,
  catchUp: 0,
});

/** Frames that are further off show another moment. */
const LONGEST_DRIFT_S = 0.3;

/** For half a second at most: a simulator that says nothing more may stand still. */
export function sessionTimeAt(clock: FrameClock, wallMs: number): number {
  const { sessionTime, heardAt, playback, catchUp } = clock;
  const running = { ...playback, speed: playback.speed + catchUp };
  return elapsedAt({ elapsedMs: sessionTime * 1000, atMs: heardAt, clock: running }, wallMs) / 1000;
}

export function hearFrame(
  clock: FrameClock,
  heard: number,
  wallMs: number,
  given: PlaybackClock = LIVE_CLOCK,
): FrameClock {
  const playback = normalizePlaybackClock(given);
  const shown = sessionTimeAt(clock, wallMs);
  const drift = heard - shown;
  const { speed } = playback;
  const isNear = Math.abs(drift) < LONGEST_DRIFT_S * Math.min(1, speed);
  const goesOn = heard > clock.heard && !playback.paused && isNear;
  if (!goesOn) return { heard, sessionTime: heard, heardAt: wallMs, playback, catchUp: 0 };
  return { heard, sessionTime: shown, heardAt: wallMs, playback, catchUp: Math.max(drift, -speed / 2) };
}

/** Takes a live frame. The same session time twice means that the simulator is paused. */
export function hearLiveFrame(clock: FrameClock, heard: number, wallMs: number): FrameClock {
  return Math.abs(heard - clock.heard) < 0.001
    ? goOn(clock, HELD, wallMs)
    : hearFrame(clock, heard, wallMs, LIVE_CLOCK);
}

/** Another speed, or a pause, at the very moment that is on screen. */
export function goOn(clock: FrameClock, given: PlaybackClock, wallMs: number): FrameClock {
  const { paused, speed } = clock.playback;
  const playback = normalizePlaybackClock(given);
  if (paused === playback.paused && speed === playback.speed) return clock;
  return { ...clock, sessionTime: sessionTimeAt(clock, wallMs), heardAt: wallMs, playback, catchUp: 0 };
}
