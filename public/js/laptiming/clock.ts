// Between two frames of the simulator the clocks of the cards run on by themselves.

import { advancePresentationMs, type PlaybackClock } from "../playback-clock";

/** The last frame's session time, and how it goes on from there. `heardAt` is the page's own time. */
export interface FrameClock {
  sessionTime: number;
  heardAt: number;
  playback: PlaybackClock;
}

export const LIVE: PlaybackClock = Object.freeze({ paused: false, speed: 1 });
export const HELD: PlaybackClock = Object.freeze({ paused: true, speed: 0 });

/** For half a second at most: a simulator that says nothing more may stand still. */
export function sessionTimeAt({ sessionTime, heardAt, playback }: FrameClock, wallMs: number): number {
  return advancePresentationMs(sessionTime * 1000, wallMs - heardAt, playback) / 1000;
}

/** Takes a live frame. The same session time twice means that the simulator is paused. */
export function hearLiveFrame(clock: FrameClock, sessionTime: number, wallMs: number): FrameClock {
  if (Math.abs(sessionTime - clock.sessionTime) < 0.001) return { ...clock, playback: HELD };
  return { sessionTime, heardAt: wallMs, playback: LIVE };
}
