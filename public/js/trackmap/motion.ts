// Moves the cars: each sample of the telemetry says where they are and how fast, and each picture takes them on from
// there. Whatever was not driven, such as a jump in the replay or a tow, puts them there at once.
import type { HighlightSnapshot, PlaybackClock } from "../../../contract/feed";
import { FALTERS_S, TRACK_SURFACES } from "../../../contract/telemetry";
import { wrapLap } from "../common/track-outline";
import { momentOf } from "../page/race-source";
import { normalizePlaybackClock, playbackClockSignature, playbackRate } from "../playback-clock";
import { hidesSpectator } from "../spectator-filter";
import {
  advanceLiveTrackMapCar,
  advancePlaybackTrackMapCar,
  createSampleClock,
  lapDifference,
  TRACKMAP_MAX_INTERPOLATION_MS,
  trackMapPlaybackCheckpointKey,
  trackMapPlaybackFrame,
  trackMapSampleDurationMs,
} from "../trackmap-playback";
import { type CarSlot, state } from "./state";

export type MapFrame = Partial<HighlightSnapshot>;

const HELD_CLOCK: PlaybackClock = Object.freeze({ paused: true, speed: 0 });
type PositionFrame = readonly (readonly unknown[] | undefined)[];

/** The simulator's number, or its name of it. */
const NOT_IN_WORLD: ReadonlySet<unknown> = new Set([TRACK_SURFACES.NotInWorld, "NotInWorld"]);
/** Live samples that are closer give no speed, and none that are further apart. */
const SHORTEST_LIVE_STEP_MS = 20;
const LONGEST_STEP_MS = 2000;
/** What a car may drive between two samples. More was a tow, or a car that was set back. */
const LONGEST_STEP_PCT = 0.08;
const HIGHEST_VELOCITY = 0.0001;
/** Frames of the replay, 60 a second. */
const REPLAY_STEP = { back: -10, ahead: 120 };
const TIMELINE_STEP_S = { back: -0.01, ahead: 2, same: 0.0001 };
/** Of the time between two replayed frames. The next one may be late. */
const FRAME_LASTS = 1.5;
/** A page that drew nothing for so long shows the present, not what it missed. */
const LIVE_FRAME_GAP_MS = 200;
const STALE_SAMPLE_MS = 1500;

const freshTelemetryAnchors = () => ({
  _lastReplayFrame: -1,
  _lastTimelineTime: undefined as number | undefined,
  /** By the page's clock; 0 before the first sample. */
  _lastTelemetryWallTime: 0,
  _lastTelemetrySessionNum: undefined as number | undefined,
  /** Its lap fractions, surfaces and visits to the pits. */
  _lastPositionFrame: undefined as PositionFrame | undefined,
});

const freshPlaybackMotion = () => ({
  _playbackMotionClock: HELD_CLOCK,
  /** By the page's clock; 0 without a frame to start from. */
  _playbackMotionAnchorPerf: 0,
  /** By the replay's clock, since then. */
  _playbackMotionElapsedMs: 0,
  _playbackMotionCheckpointKey: undefined as string | undefined,
  _playbackMotionClockKey: undefined as string | undefined,
  /** How far the replay had moved on with its last frame: a fast one has to last until the next. */
  frameStepMs: 0,
});

const evenArrivalMs = createSampleClock();
let anchors = freshTelemetryAnchors();
let playbackMotion = freshPlaybackMotion();
/** Time stamp of the last picture; 0 when the next one moves nothing. */
let _prevTs = 0;

/** The next sample says where the cars are, whatever came before. */
export function resetTelemetryAnchors(): void {
  anchors = freshTelemetryAnchors();
  playbackMotion = freshPlaybackMotion();
}

export function restartFrameClock(): void {
  _prevTs = 0;
}

/** After a pause in drawing, cars are where they are now instead of hurrying there. */
export function landOnTargets(): void {
  for (const car of state.cars) {
    // A dot that has only run on from its last sample would fall back.
    const aheadPct = lapDifference(car.targetPct, car.renderPct);
    const hasRunOn = aheadPct > 0 && aheadPct <= car.velocityPerMs * TRACKMAP_MAX_INTERPOLATION_MS;
    if (car.visible && !hasRunOn) car.renderPct = car.targetPct;
  }
}

// ---- Samples

/** Takes in one sample: the whole live telemetry, or a frame of a replay. */
export function processTelemetry(frame: MapFrame, arrivedMs = performance.now()): void {
  const playback = state.isReplayed;
  const takenMs = evenTime(frame, arrivedMs);
  const isSeek = playback && anchorPlaybackMotion(frame, takenMs);
  if (frame.CamCarIdx != null) state.camCarIdx = frame.CamCarIdx;
  const places = frame.CarIdxLapDistPct;
  if (!places) return;

  const stepMs = sampleStepMs(frame, places, takenMs);
  if (stepMs === undefined) return;
  const isMeasurable = stepMs >= (playback ? 0 : SHORTEST_LIVE_STEP_MS) && stepMs <= LONGEST_STEP_MS;
  const measuredMs = isMeasurable && !isSeek ? stepMs : 0;
  playbackMotion.frameStepMs = playback ? measuredMs : 0;

  for (const car of state.cars) {
    const lapPct = places[car.carIdx] ?? -1;
    const isMissing = !(lapPct >= 0) || NOT_IN_WORLD.has(frame.CarIdxTrackSurface?.[car.carIdx]);
    const isOnPitRoad = frame.CarIdxOnPitRoad?.[car.carIdx] === true;
    const isNeverDrawn = car.isPaceCar || hidesSpectator(car, state.showSpectators);
    if (isOnPitRoad || isNeverDrawn) hideCar(car);
    else if (isMissing) carryOn(car, takenMs, isSeek ? 0 : stepMs);
    else placeCar(car, lapPct, takenMs, measuredMs);
  }
}

/** When the sample would have come without the delays on its way, by the page's clock. */
function evenTime(frame: MapFrame, arrivedMs: number): number {
  const { sessionTime } = momentOf(frame);
  const rate = state.isReplayed ? playbackRate(frame._playbackClock, 0) : 1;
  return isNumber(sessionTime) && rate > 0
    ? evenArrivalMs((sessionTime * 1000) / rate, arrivedMs)
    : arrivedMs;
}

/** Time since the last sample; 0 when the race did not run on from there, undefined when this is the last one again. */
function sampleStepMs(frame: MapFrame, places: readonly number[], takenMs: number): number | undefined {
  const { ReplayFrameNum, CarIdxTrackSurface, CarIdxOnPitRoad } = frame;
  const { sessionNum, sessionTime } = momentOf(frame);
  const playback = state.isReplayed;
  let isJump = false;
  if (isNumber(sessionNum)) {
    isJump = (anchors._lastTelemetrySessionNum ?? sessionNum) !== sessionNum;
    if (isJump) anchors = freshTelemetryAnchors();
    anchors._lastTelemetrySessionNum = sessionNum;
  }
  const changed = positionFrameChanged([places, CarIdxTrackSurface, CarIdxOnPitRoad]);
  if (playback && isNumber(ReplayFrameNum)) {
    const frames = anchors._lastReplayFrame < 0 ? 0 : ReplayFrameNum - anchors._lastReplayFrame;
    isJump ||= frames < REPLAY_STEP.back || frames > REPLAY_STEP.ahead;
    anchors._lastReplayFrame = ReplayFrameNum;
  }
  let timelineDeltaSeconds = 0;
  if (isNumber(sessionTime)) {
    timelineDeltaSeconds = sessionTime - (anchors._lastTimelineTime ?? sessionTime);
    isJump ||= timelineDeltaSeconds < TIMELINE_STEP_S.back || timelineDeltaSeconds > TIMELINE_STEP_S.ahead;
    const isSameTime = Math.abs(timelineDeltaSeconds) < TIMELINE_STEP_S.same;
    if (isSameTime && !changed && !isJump) return undefined;
    anchors._lastTimelineTime = sessionTime;
  }
  const wallDeltaMs = anchors._lastTelemetryWallTime > 0 ? takenMs - anchors._lastTelemetryWallTime : 0;
  anchors._lastTelemetryWallTime = takenMs;
  return isJump ? 0 : trackMapSampleDurationMs({ playback, timelineDeltaSeconds, wallDeltaMs });
}

function positionFrameChanged(lists: PositionFrame): boolean {
  const previous = anchors._lastPositionFrame;
  anchors._lastPositionFrame = lists;
  return !previous || !lists.every((list, i) => isSameList(list, previous[i]));
}

function isSameList(now: readonly unknown[] | undefined, before: readonly unknown[] | undefined): boolean {
  if (!now || !before) return now === before;
  return now.length === before.length && now.every((value, carIdx) => value === before[carIdx]);
}

/** Without a measured time since its last sample, the car lands where this one saw it. */
function placeCar(car: CarSlot, lapPct: number, takenMs: number, measuredMs: number): void {
  const step = lapDifference(car.targetPct, lapPct);
  const velocity = step / measuredMs;
  const wasSeen = car.targetPct >= 0 && measuredMs > 0;
  const isDriven = wasSeen && step >= 0 && step < LONGEST_STEP_PCT && velocity <= HIGHEST_VELOCITY;
  // One that was missing is only near where it was taken to be, and the next sample tells its speed.
  const isBack = wasSeen && car.missingMs > 0;
  if (!isBack) {
    car.velocityPerMs = isDriven ? velocity : 0;
    if (!isDriven) car.renderPct = lapPct;
  }
  car.targetPct = lapPct;
  car.lastTeleTime = takenMs;
  car.missingMs = 0;
  car.visible = true;
}

/** A dot must not blink each time its car's connection falters: it drives on as if it had been seen. */
function carryOn(car: CarSlot, takenMs: number, stepMs: number): void {
  car.missingMs += stepMs;
  const isFaltering = car.visible && stepMs > 0 && car.missingMs <= FALTERS_S * 1000;
  if (isFaltering) {
    car.targetPct = wrapLap(car.targetPct + car.velocityPerMs * stepMs);
    car.lastTeleTime = takenMs;
  } else hideCar(car);
}

export function hideCar(car: CarSlot): void {
  Object.assign(car, { visible: false, targetPct: -1, renderPct: -1, velocityPerMs: 0, missingMs: 0 });
}

// ---- The replay's clock

/** True when somebody moves the paused replay: nothing glides then, and the cars must follow at once. */
function anchorPlaybackMotion(frame: MapFrame, takenMs: number): boolean {
  const { ReplayFrameNum: replayFrameNum, _playbackClock: clock = HELD_CLOCK } = frame;
  const clockKey = playbackClockSignature(clock);
  const checkpointKey = trackMapPlaybackCheckpointKey({ ...momentOf(frame), replayFrameNum });
  const checkpointChanged = checkpointKey !== playbackMotion._playbackMotionCheckpointKey;
  const clockChanged = clockKey !== playbackMotion._playbackMotionClockKey;
  if (checkpointChanged || clockChanged) {
    Object.assign(playbackMotion, {
      _playbackMotionClock: clock,
      _playbackMotionAnchorPerf: takenMs,
      _playbackMotionElapsedMs: 0,
      _playbackMotionCheckpointKey: checkpointKey,
      _playbackMotionClockKey: clockKey,
    });
  }
  return checkpointChanged && normalizePlaybackClock(clock).paused;
}

/** How far the replay has come since the last picture, `wallMs` ago. */
function playbackMotionDelta(now: number, wallMs: number): number {
  const { _playbackMotionClock: clock, _playbackMotionAnchorPerf: anchor } = playbackMotion;
  if (!(anchor > 0)) return 0;
  const { elapsedMs, deltaMs } = trackMapPlaybackFrame(
    clock,
    Math.max(0, now - anchor),
    playbackMotion._playbackMotionElapsedMs,
    Math.max(TRACKMAP_MAX_INTERPOLATION_MS, playbackMotion.frameStepMs * FRAME_LASTS),
  );
  playbackMotion._playbackMotionElapsedMs = elapsedMs;
  // The count begins anew with each replayed frame, in the middle of a picture, and dots would hesitate each time.
  const hasEnded = deltaMs === 0 && elapsedMs > 0;
  return hasEnded ? 0 : wallMs * playbackRate(clock);
}

// ---- Pictures

/** Takes every car on to the moment of a picture, by the page's clock. */
export function moveCars(ts: number): void {
  const playback = state.isReplayed;
  let wallMs = _prevTs > 0 ? ts - _prevTs : 0;
  _prevTs = ts;
  if (!playback && wallMs > LIVE_FRAME_GAP_MS) {
    landOnTargets();
    wallMs = 0;
  }
  const motionDt = playback ? playbackMotionDelta(ts, wallMs) : wallMs;
  if (!(motionDt > 0)) return;
  const advance = playback ? advancePlaybackTrackMapCar : advanceLiveTrackMapCar;
  for (const car of state.cars) {
    const { renderPct, targetPct, velocityPerMs, lastTeleTime, visible } = car;
    const sampleAgeMs = playback ? playbackMotion._playbackMotionElapsedMs : ts - lastTeleTime;
    if (!visible || (!playback && sampleAgeMs >= STALE_SAMPLE_MS)) continue;
    car.renderPct = advance({ renderPct, targetPct, velocityPerMs, sampleAgeMs, motionDt });
  }
}

function isNumber(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value);
}
