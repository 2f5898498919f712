// What a replayed frame makes of the name tag: the card that was shown live at that moment, or the one that the replay's
// own camera, or the highlight clip, calls for.

import type { HighlightSnapshot } from "../../../contract/feed";
import { normalizePlaybackClock } from "../playback-clock";
import {
  highlightWindowPresentation,
  type NameTagPresentation,
  normalizeNameTagPresentation,
} from "./presentation";

/** The camera of the replayed frames. Times are session seconds. */
export interface ReplayCamera {
  carIdx: number | null;
  /** Since when it has been on this car, or since the replay's last jump. */
  since: number;
  lastTime: number | null;
  hasJumped: boolean;
}

export const NO_REPLAY_CAMERA: ReplayCamera = Object.freeze({
  carIdx: null,
  since: 0,
  lastTime: null,
  hasJumped: false,
});

export function replayedMoment(frame: HighlightSnapshot): { sessionNum: number; sessionTime: number } {
  return {
    sessionNum: Number(frame._playbackSessionNum ?? frame.SessionNum),
    sessionTime: Number(frame._playbackSessionTime ?? frame.SessionTime),
  };
}

export function followReplayCamera(camera: ReplayCamera, frame: HighlightSnapshot): ReplayCamera {
  const carIdx = Number(frame.CamCarIdx);
  const { sessionTime: time } = replayedMoment(frame);
  const hasTime = Number.isFinite(time);
  const passed = camera.lastTime === null ? 0 : time - camera.lastTime;
  // Frames of a fast replay lie further apart.
  const hasJumped =
    passed < 0 || passed > Math.max(2, 1.5 * normalizePlaybackClock(frame._playbackClock).speed);
  const isNew = hasJumped || carIdx !== camera.carIdx;
  return {
    carIdx,
    since: isNew ? (hasTime ? time : 0) : camera.since,
    lastTime: hasTime ? time : camera.lastTime,
    hasJumped,
  };
}

export function replayedPresentation(
  frame: HighlightSnapshot,
  camera: ReplayCamera,
  { settleMs, showMs }: { settleMs: number; showMs: number },
): NameTagPresentation {
  const carIdx = camera.carIdx ?? -1;
  const { sessionTime } = replayedMoment(frame);
  const stored = normalizeNameTagPresentation(frame._presentation?.["nametag"]);
  if (frame._playbackTargets && carIdx >= 0 && stored?.carIdx === carIdx) return stored;

  const clip = frame._playbackTargets ? null : frame._highlightClip;
  const ofClip = highlightWindowPresentation(clip, sessionTime, carIdx, { settleMs, showMs });
  if (ofClip) return ofClip;

  const dwellMs = Math.max(0, (sessionTime - camera.since) * 1000) || 0;
  const sinceSettledMs = dwellMs - settleMs;
  const isShowing = sinceSettledMs >= 0 && sinceSettledMs < showMs;
  return isShowing
    ? { carIdx, phase: "showing", visible: true, elapsedMs: sinceSettledMs }
    : { carIdx, phase: "hidden", visible: false, elapsedMs: 0 };
}
