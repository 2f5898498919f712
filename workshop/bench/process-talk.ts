// What the bench's measurements, and the processes that it measures, agree on.

/** Measured is a full race of the simulated weekend, by its place there. The pace car is the 64th. */
export const CARS = 63;
export const RACE = 2;

/** In its first minute a host is slower than in all the hours after it, since its engine still compiles. */
export const WARM_UP_MS = 60_000;
export const MEASURED_MS = 30_000;

/** The frames carry the time at which they were given in a field that no page of this bench needs. */
export const FRAME_MARK = '"SessionTimeOfDay":';
/** Replayed frames have the time of then in that one. */
export const REPLAY_MARK = '"ReplayFrameNumEnd":';

export interface Request {
  measure: true;
  /** For each page, when to send how many bytes. */
  sendings?: { atMs: number; bytes: number }[][];
}

export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/** The same clock in every process of this machine. */
export const now = () => Number(process.hrtime.bigint()) / 1e6;
