// One card around one change of picture. Every open page gets it ready, it enters on all of them at once, the picture changes
// beneath it, and it leaves. Whatever fails on the way, the picture still changes: then without a card.

import type { ReplayTransitionState } from "../../../contract/feed";

export type StingerKind = ReplayTransitionState["kind"];

export interface StingerTimes {
  /** From the entry until nothing of the old picture shows. */
  coversMs: number;
  /** How far it runs by itself. */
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
/** Pages draw a frame only after its time, and a streaming PC is busy. */
const DRAWN_AFTER_MS = 150;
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
  /** 0 until it is known. */
  readonly enterAt: number;
  readonly exitAt: number;
  readonly hasNewPicture: boolean;
}

export type StingerEvent =
  | { kind: "pageReady"; page: number; id: number; failed: boolean }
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
  const unknown = { canShow: false, enterAt: 0, exitAt: 0, hasNewPicture: false };
  return { id, kind, phase: "prepare", beganAt: nowMs, awaited: pages, ...unknown };
}

export function stepStinger(before: Stinger, event: StingerEvent, nowMs: number): Stinger {
  const stinger = hear(before, event);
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
export function mayPictureChange({ phase, kind, enterAt }: Stinger, nowMs: number): boolean {
  return phase === "enter"
    ? nowMs >= enterAt + STINGER_TIMES[kind].coversMs + DRAWN_AFTER_MS
    : phase !== "prepare";
}

function prepare(stinger: Stinger, nowMs: number): Stinger {
  const { awaited, beganAt, canShow, enterAt, hasNewPicture } = stinger;
  if (hasNewPicture) return { ...stinger, phase: "release" };
  if (enterAt > 0) return nowMs >= enterAt ? { ...stinger, phase: "enter", enterAt: nowMs } : stinger;
  if (awaited.length > 0 && nowMs < beganAt + PATIENCE_MS) return stinger;
  return canShow ? { ...stinger, enterAt: nowMs + HEAD_START_MS } : { ...stinger, phase: "release" };
}

function hear(stinger: Stinger, event: StingerEvent): Stinger {
  if (event.kind === "pictureChanged") return { ...stinger, hasNewPicture: true };
  const isAnswer = event.kind === "pageReady" && event.id === stinger.id;
  if (!isAnswer && event.kind !== "pageGone") return stinger;
  return {
    ...stinger,
    awaited: stinger.awaited.filter((page) => page !== event.page),
    canShow: stinger.canShow || (isAnswer && !event.failed),
  };
}
