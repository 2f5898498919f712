// How a dot gets from one sample of the telemetry to the next. Places and speeds are in shares of the lap, and every
// place is a function of the time that has passed.

import { wrapLap } from "./common/track-outline";
import { boundedPlaybackElapsedMs, type MaybeClock } from "./playback-clock";

/** Without a new sample a dot runs on for this long and no longer. */
export const TRACKMAP_MAX_INTERPOLATION_MS = 500;
export const TRACKMAP_LIVE_CORRECTION_MS = 80;
/** Replayed frames are fewer, and the error that each corrects is greater. */
const PLAYBACK_CORRECTION_MS = 250;
/** In a replay smaller errors are left alone. */
const PLAYBACK_DEAD_BAND_PCT = 0.00005;
/** A dot that is further off than this was not driven there. */
const TRACKMAP_SNAP_PCT = 0.05;
/** Later than this is no delay: the session stood still, or the replay was moved. */
const LONGEST_DELAY_MS = 250;
/** How much of what a sample comes quicker or later than expected is believed of the two clocks. */
const BELIEVED = { quicker: 0.2, later: 0.005 };

/**
 * Samples are taken at an even pace, but reach a busy page in fits and starts, and every dot would surge with them. The
 * quickest of them show how far the two clocks are apart, and so when each one would have come without a delay.
 */
export function createSampleClock() {
  let apartMs = Number.NaN;
  let lastSampleMs = Number.NaN;
  return function evenArrivalMs(sampleMs: number, arrivedMs: number): number {
    const delayMs = arrivedMs - sampleMs - apartMs;
    // Some seconds back in a fast replay look like a delay, and every dot would wait for each sample.
    const isMovedBack = sampleMs < lastSampleMs;
    lastSampleMs = sampleMs;
    if (isMovedBack || !(Math.abs(delayMs) < LONGEST_DELAY_MS)) apartMs = arrivedMs - sampleMs;
    else apartMs += delayMs * (delayMs < 0 ? BELIEVED.quicker : BELIEVED.later);
    return sampleMs + apartMs;
  };
}

export interface GlidingCar {
  /** Where the dot is drawn. */
  renderPct: number;
  /** Where the last sample saw the car. */
  targetPct: number;
  velocityPerMs: number;
  sampleAgeMs: number;
  /** Since the last picture. */
  motionDt: number;
}

/** How far a replay has come since its last frame, and since the last picture. */
export function trackMapPlaybackFrame(
  clock: MaybeClock,
  wallElapsedMs: number,
  previousElapsedMs = 0,
  longestMs = TRACKMAP_MAX_INTERPOLATION_MS,
): { elapsedMs: number; deltaMs: number } {
  const elapsedMs = boundedPlaybackElapsedMs(clock, wallElapsedMs, longestMs);
  return { elapsedMs, deltaMs: Math.max(0, elapsedMs - positive(previousElapsedMs)) };
}

/** The time between two samples: by the replay's clock, which may run at any speed, or by the wall's. */
export function trackMapSampleDurationMs({
  playback = false,
  timelineDeltaSeconds = 0,
  wallDeltaMs = 0,
} = {}): number {
  return positive(playback ? finite(timelineDeltaSeconds) * 1000 : wallDeltaMs);
}

/** The same for two frames exactly when they show the same moment. */
export function trackMapPlaybackCheckpointKey(frame: {
  sessionNum?: unknown;
  sessionTime?: unknown;
  replayFrameNum?: unknown;
}): string {
  return [frame.sessionNum, frame.sessionTime, frame.replayFrameNum]
    .map((value) => (typeof value === "number" && Number.isFinite(value) ? value : ""))
    .join(":");
}

export function advanceLiveTrackMapCar(car: GlidingCar): number {
  return glide(car, TRACKMAP_LIVE_CORRECTION_MS, TRACKMAP_MAX_INTERPOLATION_MS, 0);
}

/** `sampleAgeMs` and `motionDt` by the replay's clock, as `trackMapPlaybackFrame` gives them. */
export function advancePlaybackTrackMapCar(car: GlidingCar): number {
  return glide(car, PLAYBACK_CORRECTION_MS, Number.POSITIVE_INFINITY, PLAYBACK_DEAD_BAND_PCT);
}

/** Toward where the car should be by now. A dot that is ahead of it waits: on air no car drives backwards. */
function glide(car: GlidingCar, correctionMs: number, longestMs: number, deadBandPct: number): number {
  const renderPct = finite(car.renderPct);
  const velocity = positive(car.velocityPerMs);
  const motionDt = positive(car.motionDt);
  const ageMs = positive(car.sampleAgeMs);
  const expected = finite(car.targetPct) + velocity * Math.min(ageMs, longestMs);
  const error = lapDifference(renderPct, expected);
  if (Math.abs(error) > TRACKMAP_SNAP_PCT) return wrapLap(expected);
  const driven = ageMs < longestMs ? velocity * motionDt : 0;
  const left = error - driven;
  const correction = Math.abs(left) > deadBandPct ? left * (1 - Math.exp(-motionDt / correctionMs)) : 0;
  return wrapLap(renderPct + Math.max(0, driven + correction));
}

/** The shorter way round, so that a car which crosses the line has driven on and not back. */
export function lapDifference(from: number, to: number): number {
  return wrapLap(to - from + 0.5) - 0.5;
}

function positive(value: unknown): number {
  return Math.max(0, finite(value));
}

function finite(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}
