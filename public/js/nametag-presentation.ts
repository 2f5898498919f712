// What the name tag shows at a moment, as a small record: it travels in checkpoints, comes back in replays, and says how far
// the card's entry or exit has come. Knows neither page nor feed.

import type { ReplayedClip } from "../../contract/feed";
import type { Driver } from "./common/drivers";
import { wallClockMs } from "./common/wall-clock";
import type { Moment } from "./page/showing-run";
import { boundedPlaybackElapsedMs, type MaybeClock, normalizePlaybackClock } from "./playback-clock";

/** The camera must rest on a car this long: nobody reads a name in a quick cut. */
export const CAMERA_SETTLE_MS = 3000;
/** Until the last part of the card has come to rest. */
export const NAMETAG_ENTER_PHASE_MS = 950;
export const NAMETAG_EXIT_PHASE_MS = 350;

/** One card, or the two of an overtake. */
export interface TagContent {
  cards: TaggedDriver[];
}

export interface TaggedDriver {
  driver: Driver;
  position: number | undefined;
}

const PHASES = ["showing", "hiding", "hidden"] as const;
type NameTagPhase = (typeof PHASES)[number];

export interface NameTagPresentation {
  /** -1 for none. */
  carIdx: number;
  phase: NameTagPhase;
  visible: boolean;
  /** Since the phase began. */
  elapsedMs: number;
}

export function normalizeNameTagPresentation(value: unknown): NameTagPresentation | null {
  if (typeof value !== "object" || value === null) return null;
  const { carIdx, phase, visible, elapsedMs } = value as Record<string, unknown>;
  const given = isPhase(phase) ? phase : visible === true ? "showing" : "hidden";
  return presentation(numberOf(carIdx, -1), given, numberOf(elapsedMs));
}

/** `named`: who had the card last while the camera is still on him. Once it has left him, his card leaves for nobody. */
export function shownPresentation(moment: Moment<TagContent> | null, named = -1): NameTagPresentation {
  if (!moment) return presentation(named, "hidden", 0);
  const { content, elapsedMs, leavingMs } = moment;
  return leavingMs === null
    ? presentation(content.cards[0]!.driver.carIdx, "showing", elapsedMs)
    : presentation(named, "hiding", leavingMs);
}

/** How long a card that leaves has been there is not stored: it had come to rest. */
export function tagMoment(
  content: TagContent,
  { phase, elapsedMs }: NameTagPresentation,
): Moment<TagContent> | null {
  if (phase === "hidden") return null;
  if (phase === "showing") return { content, elapsedMs, leavingMs: null };
  return { content, elapsedMs: NAMETAG_ENTER_PHASE_MS + elapsedMs, leavingMs: elapsedMs };
}

/** How the card stands within a highlight clip; null when the clip leaves that to the camera. */
export function highlightWindowPresentation(
  clip: ReplayedClip | null | undefined,
  sessionTime: unknown,
  carIdx: number,
  { settleMs = CAMERA_SETTLE_MS, showMs = 6000 } = {},
): NameTagPresentation | null {
  const time = numberOf(sessionTime, Number.NaN);
  const start = numberOf(clip?.startTime, Number.NaN);
  const window = Array.isArray(clip?.window) ? clip.window.map((edge) => numberOf(edge, Number.NaN)) : [];
  const hasWindow = window.length === 2 && window.every(Number.isFinite);
  const continuesFrom = clip?.continuesFrom === true;
  const continuesInto = clip?.continuesInto === true;
  const isPairContinuation = (continuesFrom || continuesInto) && highlightPairCars(clip) !== null;
  if (Number.isNaN(time) || !(hasWindow || (isPairContinuation && Number.isFinite(start)))) return null;

  let [from, to] = hasWindow
    ? (window as [number, number])
    : [start + settleMs / 1000, start + (settleMs + showMs) / 1000];
  if (continuesFrom) {
    // Long enough ago for the card to stand still when the clip begins.
    from = (Number.isFinite(start) ? start : from) - 10;
    if (!hasWindow) to = start + showMs / 1000;
  }
  if (continuesInto) to = Number.POSITIVE_INFINITY;

  if (time < from) return presentation(carIdx, "hidden", 0);
  if (time < to) return presentation(carIdx, "showing", (time - from) * 1000);
  // Session times are no round numbers: 106.35 - 106 falls just short of the exit's end.
  const sinceEndMs = (time - to) * 1000 + 0.000001;
  const isLeaving = sinceEndMs < NAMETAG_EXIT_PHASE_MS;
  return presentation(carIdx, isLeaving ? "hiding" : "hidden", (time - to) * 1000);
}

/** An overtake's two cars. */
export function highlightPairCars(clip: ReplayedClip | null | undefined): [number, number] | null {
  const cars = Array.isArray(clip?.cars) ? clip.cars.map((car) => numberOf(car, Number.NaN)) : [];
  const [one, other] = cars;
  return cars.length === 2 && cars.every(Number.isInteger) && one !== other ? [one!, other!] : null;
}

// ---- For whoever replays the card from outside

/** Without news it runs on for so long. */
export const NAMETAG_MAX_INTERPOLATION_MS = 500;
/** By then nothing on a card moves any more. */
export const NAMETAG_MAX_SHOW_SEEK_MS = 2000;

/** How the card stands, from when it came or began to leave by the wall clock. */
export function captureNameTagPresentation(
  state: { carIdx?: number; phase?: unknown; shownAt?: number; hiddenAt?: number } = {},
  now = wallClockMs(),
): NameTagPresentation {
  const phase = isPhase(state.phase) ? state.phase : "hidden";
  const since = numberOf(phase === "showing" ? state.shownAt : state.hiddenAt, now);
  return presentation(numberOf(state.carIdx, -1), phase, now - since);
}

/** The same for two frames that show the same. */
export function nameTagPlaybackCheckpointKey(
  stored: unknown,
  { sessionNum, sessionTime }: { sessionNum?: number; sessionTime?: number } = {},
): string | null {
  const shown = normalizeNameTagPresentation(stored);
  // What is no number is written as null.
  const moment = [sessionNum, sessionTime].map((value) => numberOf(value, Number.NaN));
  return shown && JSON.stringify([...moment, shown.carIdx, shown.phase, shown.elapsedMs]);
}

interface NameTagVisual extends NameTagPresentation {
  /** How far the replay has run since the frame. */
  clockElapsedMs: number;
  /** Where its entry or its exit stands. */
  showOffsetMs?: number;
  exitOffsetMs?: number;
}

export function nameTagPlaybackVisual(
  stored: unknown,
  clock: MaybeClock = {},
  wallMs = 0,
): NameTagVisual | null {
  const frame = normalizeNameTagPresentation(stored);
  if (!frame) return null;
  const clockElapsedMs = boundedPlaybackElapsedMs(clock, wallMs, NAMETAG_MAX_INTERPOLATION_MS);
  const shown = presentation(frame.carIdx, frame.phase, frame.elapsedMs + clockElapsedMs);
  return {
    ...shown,
    clockElapsedMs,
    ...(shown.phase === "showing" && { showOffsetMs: Math.min(NAMETAG_MAX_SHOW_SEEK_MS, shown.elapsedMs) }),
    ...(shown.phase === "hiding" && { exitOffsetMs: shown.elapsedMs }),
  };
}

const MOVES_FOR_MS = { showing: NAMETAG_ENTER_PHASE_MS, hiding: NAMETAG_EXIT_PHASE_MS, hidden: 0 };

/** The next picture differs from this one. */
export function nameTagPlaybackNeedsFrame(visual: NameTagVisual | null, clock: MaybeClock = {}): boolean {
  if (!visual || normalizePlaybackClock(clock).paused) return false;
  const { phase, elapsedMs, clockElapsedMs } = visual;
  return clockElapsedMs < NAMETAG_MAX_INTERPOLATION_MS && elapsedMs < MOVES_FOR_MS[phase];
}

/** `isInPage`: a card that is over may still stand there. */
export function shouldStartNameTagHide(phase: unknown, isInPage = false): boolean {
  return phase === "hidden" ? isInPage : phase !== "hiding";
}

function presentation(carIdx: number, phase: NameTagPhase, elapsedMs: number): NameTagPresentation {
  const elapsed = Math.max(0, elapsedMs);
  const isGone = phase === "hidden" || (phase === "hiding" && elapsed >= NAMETAG_EXIT_PHASE_MS);
  if (isGone) return { carIdx, phase: "hidden", visible: false, elapsedMs: 0 };
  return { carIdx, phase, visible: phase === "showing", elapsedMs: elapsed };
}

function isPhase(value: unknown): value is NameTagPhase {
  return PHASES.includes(value as NameTagPhase);
}

function numberOf(value: unknown, fallback = 0): number {
  const number = value === null || value === undefined || value === "" ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
}
