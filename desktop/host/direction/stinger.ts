// One card around one change of picture. Every open page gets it ready, it enters on all of them at once, the picture changes
// beneath it, and it leaves. Whatever fails on the way, the picture still changes: then without a card.

import type { ReplayTransitionState } from "../../../contract/feed";

export type StingerKind = ReplayTransitionState["kind"];

export interface StingerTimes {
  /** From the entry until nothing of the old picture shows. */
  coversMs: number;
  /**
   * How far it runs by itself, and where it rests until the new picture is there. Its motions are drawn for this moment: to
   * keep a card longer, let it rest longer, in `stepStinger`.
   */
  holdMs: number;
  durationMs: number;
}

export const STINGER_TIMES: Readonly<Record<StingerKind, StingerTimes>> = {
  driver: { coversMs: 75, holdMs: 1000, durationMs: 1340 },
  start: { coversMs: 75, holdMs: 1000, durationMs: 1433 },
  live: { coversMs: 75, holdMs: 1000, durationMs: 1433 },
  lap: { coversMs: 1050, holdMs: 2500, durationMs: 4000 },
  cut: { coversMs: 150, holdMs: 170, durationMs: 400 },
};
/** For pages that say nothing. */
const PATIENCE_MS = 1500;
/** A page that has just prepared a card has the browser's work with it still before it. */
const HEAD_START_MS = 100;
/** From a page's word that it has drawn the card over everything until viewers see that. */
const SEEN_AFTER_MS = 60;
/** A page says nothing while its source is hidden, and so covers nothing either. */
const DRAWS_WITHIN_MS = 700;
/** Whatever became of the new picture, viewers have waited long enough. */
const LONGEST_HOLD_MS = 6000;

export interface Stinger {
  readonly id: number;
  readonly kind: StingerKind;
  readonly phase: ReplayTransitionState["phase"];
  /** All times are milliseconds of one clock. */
  readonly beganAt: number;
  /** Pages that have not yet said whether they can show it. */
  readonly awaited: readonly number[];
  readonly canShow: boolean;
  /** Pages that can show it, and don't yet cover the picture with it. */
  readonly entering: readonly number[];
  /** The last of them does. 0 before. */
  readonly coveredAt: number;
  /** 0 until it is known. */
  readonly enterAt: number;
  readonly exitAt: number;
  readonly hasNewPicture: boolean;
}

export type StingerEvent =
  | { kind: "pageReady"; page: number; id: number; failed: boolean }
  /** The card is drawn, and nothing of the old picture shows. */
  | { kind: "pageCovers"; page: number; id: number }
  | { kind: "pageGone"; page: number }
  | { kind: "pictureChanged" }
  /** Away with it, wherever it is. */
  | { kind: "dropped" }
  | { kind: "time" };

export function beginStinger(
  id: number,
  kind: StingerKind,
  pages: readonly number[],
  nowMs: number,
): Stinger {
  return {
    id,
    kind,
    phase: "prepare",
    beganAt: nowMs,
    awaited: pages,
    canShow: false,
    entering: [],
    coveredAt: 0,
    enterAt: 0,
    exitAt: 0,
    hasNewPicture: false,
  };
}

/** Another card is on screen. This one begins where it hides everything, so that nobody sees the picture in between. */
export function takeOver(id: number, kind: StingerKind, pages: readonly number[], nowMs: number): Stinger {
  const enterAt = nowMs - STINGER_TIMES[kind].coversMs;
  return { ...beginStinger(id, kind, [], nowMs), phase: "enter", canShow: true, entering: pages, enterAt };
}

export function isOnScreen({ phase }: Stinger): boolean {
  return phase === "enter" || phase === "exiting";
}

export function stepStinger(before: Stinger, event: StingerEvent, nowMs: number): Stinger {
  const stinger = hear(before, event, nowMs);
  const { phase, enterAt, exitAt, hasNewPicture } = stinger;
  const { holdMs, durationMs } = STINGER_TIMES[stinger.kind];
  const isOver = event.kind === "dropped" || (phase === "exiting" && nowMs >= exitAt + durationMs - holdMs);
  if (isOver) return { ...stinger, phase: "release" };
  if (phase === "prepare") return prepare(stinger, nowMs);
  if (phase !== "enter") return stinger;
  // A page that hears of the exit jumps to the end of the entry, and a lap's number would never be seen.
  const heldMs = nowMs - enterAt - holdMs;
  const leaves = heldMs >= (hasNewPicture ? 0 : LONGEST_HOLD_MS);
  return leaves ? { ...stinger, phase: "exiting", exitAt: nowMs } : stinger;
}

/** Also when there will be no card. */
export function mayPictureChange({ phase, kind, enterAt, coveredAt }: Stinger, nowMs: number): boolean {
  if (phase !== "enter") return phase !== "prepare";
  const isSeen = coveredAt > 0 && nowMs >= coveredAt + SEEN_AFTER_MS;
  return isSeen || nowMs >= enterAt + STINGER_TIMES[kind].coversMs + DRAWS_WITHIN_MS;
}

function prepare(stinger: Stinger, nowMs: number): Stinger {
  const { awaited, beganAt, canShow, enterAt, hasNewPicture } = stinger;
  if (hasNewPicture) return { ...stinger, phase: "release" };
  if (enterAt > 0) return nowMs >= enterAt ? { ...stinger, phase: "enter", enterAt: nowMs } : stinger;
  if (awaited.length > 0 && nowMs < beganAt + PATIENCE_MS) return stinger;
  return canShow ? { ...stinger, enterAt: nowMs + HEAD_START_MS } : { ...stinger, phase: "release" };
}

function hear(stinger: Stinger, event: StingerEvent, nowMs: number): Stinger {
  if (event.kind === "pictureChanged") return { ...stinger, hasNewPicture: true };
  if (event.kind === "time" || event.kind === "dropped") return stinger;
  if (event.kind !== "pageGone" && event.id !== stinger.id) return stinger;
  const without = (pages: readonly number[]) => pages.filter((page) => page !== event.page);
  const canShow = event.kind === "pageReady" && !event.failed;
  const entering = canShow ? [...stinger.entering, event.page] : without(stinger.entering);
  const isCovered = stinger.phase === "enter" && stinger.coveredAt === 0 && entering.length === 0;
  return {
    ...stinger,
    awaited: without(stinger.awaited),
    canShow: stinger.canShow || canShow,
    entering,
    coveredAt: isCovered ? nowMs : stinger.coveredAt,
  };
}
