// When the cards of a replay keep what they have measured, and when they start over.

import { isAtMost } from "./lap-time-rules";

export const PLAYBACK_SECTOR_MAX_CONTIGUOUS_SECONDS = 0.5;

export interface DiscardedReplayFrame {
  sessionNum: unknown;
  sessionTime: unknown;
  generation?: unknown;
}

/** Sectors measured across frames that a replay throws away hold only while those follow each other closely. */
export function shouldResetDiscardedReplaySectorState(
  frame: DiscardedReplayFrame & {
    discarded: boolean;
    previous: DiscardedReplayFrame | null | undefined;
    maxStepSeconds?: number;
  },
): boolean {
  if (!frame.discarded) return false;
  const { previous, maxStepSeconds = PLAYBACK_SECTOR_MAX_CONTIGUOUS_SECONDS } = frame;
  if (!previous) return true;
  if (!Number.isFinite(frame.sessionNum) || frame.sessionNum !== previous.sessionNum) return true;
  if (String(frame.generation ?? "") !== String(previous.generation ?? "")) return true;
  if (!Number.isFinite(frame.sessionTime) || !Number.isFinite(previous.sessionTime)) return true;
  const stepS = Number(frame.sessionTime) - Number(previous.sessionTime);
  return !isAtMost(-stepS, 0) || !isAtMost(stepS, Math.max(0, maxStepSeconds));
}

export function shouldHydrateReplayTiming(replay: {
  rawReplay: boolean;
  presentationRestored: boolean;
  hydrated: boolean;
  reset: boolean;
}): boolean {
  if (replay.presentationRestored) return false;
  return !replay.rawReplay || !replay.hydrated || replay.reset;
}
