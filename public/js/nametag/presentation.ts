// What the name tag shows at a moment, as a small record: it travels in checkpoints, comes back in replays, and says
// at any time how far the card's entry or exit has come. Knows neither page nor feed.

import type { ReplayedClip } from "../../../contract/feed";
import { boundedPlaybackElapsedMs, type MaybeClock, normalizePlaybackClock } from "../playback-clock";

/** Until the last part of the card has come to rest. */
export const NAMETAG_ENTER_PHASE_MS = 950;
export const NAMETAG_EXIT_PHASE_MS = 350;
/** How far a replayed card runs on by itself when no new frame comes. */
export const NAMETAG_MAX_INTERPOLATION_MS = 500;
export const NAMETAG_MAX_SHOW_SEEK_MS = 2000;

const PHASES = ["showing", "hiding", "hidden"] as const;
export type NameTagPhase = (typeof PHASES)[number];

export interface NameTagPresentation {
  /** -1 for none. */
  carIdx: number;
  phase: NameTagPhase;
  visible: boolean;
  /** Since the phase began. */
  elapsedMs: number;
}

/** A presentation that has run on, and where that puts the card's animations. */
export interface NameTagVisual extends NameTagPresentation {
  /** What it has run on since the replay last said where it stands. */
  clockElapsedMs: number;
  showOffsetMs?: number;
  exitOffsetMs?: number;
}

export function normalizeNameTagPresentation(value: unknown): NameTagPresentation | null {
  if (typeof value !== "object" || value === null) return null;
  const { carIdx, phase, visible, elapsedMs } = value as Record<string, unknown>;
  const given = isPhase(phase) ? phase : visible === true ? "showing" : "hidden";
  return presentation(numberOf(carIdx, -1), given, numberOf(elapsedMs));
}

export function captureNameTagPresentation(
  state: { carIdx?: number; phase?: unknown; shownAt?: number; hiddenAt?: number } = {},
  now = Date.now(),
): NameTagPresentation {
  const phase = isPhase(state.phase) ? state.phase : "hidden";
  const began = numberOf(phase === "showing" ? state.shownAt : state.hiddenAt, now);
  return presentation(numberOf(state.carIdx, -1), phase, now - began);
}

/** Equal for two replayed states exactly when they are the same one. */
export function nameTagPlaybackCheckpointKey(
  value: unknown,
  { sessionNum, sessionTime }: { sessionNum?: unknown; sessionTime?: unknown } = {},
): string | null {
  const shown = normalizeNameTagPresentation(value);
  if (!shown) return null;
  const moment = [sessionNum, sessionTime].map((part) => numberOf(part, null));
  return JSON.stringify([...moment, shown.carIdx, shown.phase, shown.elapsedMs]);
}

/** The end of a showing never comes by itself here: only a newer replayed state knows it. */
export function nameTagPlaybackVisual(
  value: unknown,
  clock: MaybeClock = {},
  wallElapsedMs = 0,
): NameTagVisual | null {
  const shown = normalizeNameTagPresentation(value);
  if (!shown) return null;
  const clockElapsedMs = boundedPlaybackElapsedMs(clock, wallElapsedMs, NAMETAG_MAX_INTERPOLATION_MS);
  const now = presentation(shown.carIdx, shown.phase, shown.elapsedMs + clockElapsedMs);
  const { phase, elapsedMs } = now;
  if (phase === "hiding") return { ...now, exitOffsetMs: elapsedMs, clockElapsedMs };
  if (phase === "hidden") return { ...now, clockElapsedMs };
  return { ...now, showOffsetMs: Math.min(NAMETAG_MAX_SHOW_SEEK_MS, elapsedMs), clockElapsedMs };
}

/** Only a card that is coming or going needs to be drawn again before the next replayed frame. */
export function nameTagPlaybackNeedsFrame(
  visual: NameTagVisual | null | undefined,
  clock: MaybeClock = {},
): boolean {
  if (!visual || normalizePlaybackClock(clock).paused) return false;
  if (visual.clockElapsedMs >= NAMETAG_MAX_INTERPOLATION_MS) return false;
  if (visual.phase === "hidden") return false;
  const lengthMs = visual.phase === "showing" ? NAMETAG_ENTER_PHASE_MS : NAMETAG_EXIT_PHASE_MS;
  return visual.elapsedMs < lengthMs;
}

export function shouldStartNameTagHide(phase: NameTagPhase, isShowClassOn = false): boolean {
  return phase === "hidden" ? isShowClassOn : phase !== "hiding";
}

/** How the card stands within a highlight clip; null when the clip leaves that to the camera. */
export function highlightWindowPresentation(
  clip: ReplayedClip | null | undefined,
  sessionTime: unknown,
  carIdx: number,
  { settleMs = 3000, showMs = 6000 } = {},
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

function presentation(carIdx: number, phase: NameTagPhase, elapsedMs: number): NameTagPresentation {
  const elapsed = Math.max(0, elapsedMs);
  const isGone = phase === "hidden" || (phase === "hiding" && elapsed >= NAMETAG_EXIT_PHASE_MS);
  if (isGone) return { carIdx, phase: "hidden", visible: false, elapsedMs: 0 };
  return { carIdx, phase, visible: phase === "showing", elapsedMs: elapsed };
}

function isPhase(value: unknown): value is NameTagPhase {
  return PHASES.includes(value as NameTagPhase);
}

function numberOf<Fallback extends number | null = number>(
  value: unknown,
  fallback: Fallback = 0 as Fallback,
): number | Fallback {
  const number = value === null || value === undefined || value === "" ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
}
