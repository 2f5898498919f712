// What the graphics need to know of the highlight clip that they are shown in: above all when the name tags come and go.

import type { ReplayedClip } from "../../../contract/feed";
import type { ClipParticipant, HighlightClip } from "../../../contract/highlights";

/** Name tags are away for so long at both ends of a short scene. */
const WINDOW_MARGIN_S = 0.5;
/** Cars that are back so soon keep their name tags, also where the replay jumps between the clips. */
const BACK_WITHIN_S = 0.5;

/** With its neighbours in the reel. */
export function replayedClip(
  clip: HighlightClip,
  previous: HighlightClip | undefined,
  next: HighlightClip | undefined,
): ReplayedClip {
  const startTime = startOf(clip);
  const cars = carsOf(clip);
  const isPair = cars.length > 1;
  return {
    startTime,
    ...(clip.mode === "dynamic" && { window: [startTime + WINDOW_MARGIN_S, endOf(clip) - WINDOW_MARGIN_S] }),
    continuesFrom: previous !== undefined && keepsNames(previous, clip),
    continuesInto: next !== undefined && keepsNames(clip, next),
    ...(isPair && { cars: cars.map(({ carIdx }) => carIdx) }),
  };
}

export function startOf({ sessionTime, startOffset }: HighlightClip): number {
  return sessionTime + startOffset;
}

function endOf(clip: HighlightClip): number {
  return startOf(clip) + clip.duration;
}

function keepsNames(one: HighlightClip, other: HighlightClip): boolean {
  const areSameCars = one.sessionNum === other.sessionNum && namesOf(one) === namesOf(other);
  return areSameCars && Math.abs(startOf(other) - endOf(one)) <= BACK_WITHIN_S;
}

/** Whom the name tags show: the two cars of an overtake, else the one that the clip is about. */
function carsOf({ type, participants }: HighlightClip): ClipParticipant[] {
  const subject = participants.filter(({ role }) => role === "subject").slice(0, 1);
  const other = participants.filter(({ role }) => role === "other").slice(0, 1);
  return type === "OVERTAKE" ? [...subject, ...other] : subject;
}

function namesOf(clip: HighlightClip): string {
  return carsOf(clip)
    .map(({ carIdx }) => carIdx)
    .join();
}
