// What the corner graphic shows, as one small record that can be noted, shown again and moved on in time. A label always
// closes before the next one opens.
import { wallClockMs } from "./common/wall-clock";
import { boundedPlaybackElapsedMs, type MaybeClock } from "./playback-clock";

export const CORNER_ENTER_PHASE_MS = 450;
export const CORNER_EXIT_PHASE_MS = 355;
/** Between two replayed frames it moves on by itself for so long. */
export const CORNER_MAX_INTERPOLATION_MS = 300;

const PHASES = ["hidden", "entering", "stable", "exiting"] as const;

export interface CornerPresentation {
  phase: (typeof PHASES)[number];
  /** On screen, also while it opens or closes. */
  currentLabel: string | null;
  /** What comes next; without one, the graphic hides once it has closed. */
  targetLabel: string | null;
  transitionRemainingMs: number;
}

/** The graphic as its page keeps it. */
export interface CornerState extends Omit<CornerPresentation, "transitionRemainingMs"> {
  transitionStartedAt: number;
  transitionDurationMs: number;
}

export const HIDDEN_CORNER: Readonly<CornerPresentation> = Object.freeze({
  phase: "hidden",
  currentLabel: null,
  targetLabel: null,
  transitionRemainingMs: 0,
});

/** Null for what no corner graphic can have shown. */
export function normalizeCornerPresentation(value: unknown): CornerPresentation | null {
  const { phase, currentLabel, targetLabel, transitionRemainingMs } = (value ?? {}) as CornerPresentation;
  const current = cornerLabel(currentLabel);
  const target = cornerLabel(targetLabel);
  const label = current ?? target;
  const remainingMs = positive(transitionRemainingMs);
  switch (phase) {
    case "hidden":
      return { ...HIDDEN_CORNER };
    case "stable":
      return label === null ? { ...HIDDEN_CORNER } : standing(label);
    case "entering":
      return label === null ? null : opening(label, target ?? label, remainingMs);
    case "exiting": {
      const transitionRemainingMs = Math.min(CORNER_EXIT_PHASE_MS, remainingMs);
      return current === null
        ? null
        : { phase, currentLabel: current, targetLabel: target, transitionRemainingMs };
    }
    default:
      return null;
  }
}

export function captureCornerPresentation(
  state: Partial<CornerState> = {},
  nowMs = wallClockMs(),
): CornerPresentation | null {
  const { phase = "hidden", currentLabel, targetLabel, transitionStartedAt, transitionDurationMs } = state;
  const isMoving = phase === "entering" || phase === "exiting";
  const startedAtMs = Number.isFinite(transitionStartedAt) ? transitionStartedAt! : nowMs;
  const remainingMs = positive(transitionDurationMs) - positive(nowMs - startedAtMs);
  return normalizeCornerPresentation({
    phase: PHASES.includes(phase) ? phase : "hidden",
    currentLabel,
    targetLabel,
    transitionRemainingMs: isMoving ? remainingMs : 0,
  });
}

export function advanceCornerPresentation(value: unknown, elapsedMs = 0): CornerPresentation | null {
  const shown = normalizeCornerPresentation(value);
  if (shown?.phase !== "entering" && shown?.phase !== "exiting") return shown;
  const { phase, currentLabel, targetLabel, transitionRemainingMs } = shown;
  const leftMs = positive(elapsedMs) - transitionRemainingMs;
  if (leftMs < 0) return { ...shown, transitionRemainingMs: -leftMs };
  if (phase === "entering") return standing(targetLabel ?? currentLabel!);
  if (targetLabel === null) return { ...HIDDEN_CORNER };
  return advanceCornerPresentation(opening(targetLabel, targetLabel, CORNER_ENTER_PHASE_MS), leftMs);
}

export function cornerPlaybackElapsedMs(clock: MaybeClock = null, elapsedMs = 0): number {
  return boundedPlaybackElapsedMs(clock, elapsedMs, CORNER_MAX_INTERPOLATION_MS);
}

/** How far the opening or closing has got. */
export function cornerAnimationElapsedMs(value: unknown): number {
  const shown = normalizeCornerPresentation(value);
  if (shown?.phase === "entering") return CORNER_ENTER_PHASE_MS - shown.transitionRemainingMs;
  return shown?.phase === "exiting" ? CORNER_EXIT_PHASE_MS - shown.transitionRemainingMs : 0;
}

/** Without a text there is no label. */
export function cornerLabel(value: unknown): string | null {
  return String(value ?? "").trim() || null;
}

function standing(label: string): CornerPresentation {
  return { phase: "stable", currentLabel: label, targetLabel: label, transitionRemainingMs: 0 };
}

function opening(currentLabel: string, targetLabel: string, remainingMs: number): CornerPresentation {
  const transitionRemainingMs = Math.min(CORNER_ENTER_PHASE_MS, remainingMs);
  return { phase: "entering", currentLabel, targetLabel, transitionRemainingMs };
}

function positive(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? Math.max(0, number) : 0;
}
