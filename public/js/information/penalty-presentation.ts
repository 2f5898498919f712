// A penalty's notice tells who was penalised, and in its second half why, if the stewards have given a reason.

import type { NoticeDisplay, NoticePayloads } from "../../../contract/feed";

export type PenaltyPage = "summary" | "detail";
type Penalty = Partial<NoticePayloads["penalty"]>;
type PenaltyDisplay = Partial<Omit<NoticeDisplay, "payload">> & {
  payload?: Penalty;
  /** From whoever knows no more than where the card stands. */
  elapsedMs?: number;
  remainingMs?: number;
};

const DEFAULT_DURATION_MS = 10_000;
const LABEL = "PENALTY";

export function penaltyDurationMs(display: PenaltyDisplay = {}): number {
  const { durationMs, startedAt, endsAt, elapsedMs, remainingMs } = display;
  const lengths = [
    Number(durationMs),
    Number(endsAt) - Number(startedAt),
    Number(elapsedMs) + Number(remainingMs),
  ];
  return lengths.find((length) => length > 0) ?? DEFAULT_DURATION_MS;
}

export function hasPenaltyExplanation({ explained, detail }: Penalty = {}): boolean {
  return explained === true && Boolean(detail?.text?.trim());
}

export function penaltyPageAt(display: PenaltyDisplay = {}, elapsedMs = 0): PenaltyPage {
  const isSecondHalf = elapsedMs >= penaltyDurationMs(display) / 2;
  return isSecondHalf && hasPenaltyExplanation(display.payload) ? "detail" : "summary";
}

/** Since its page was turned up. */
export function penaltyPageElapsed(display: PenaltyDisplay = {}, elapsedMs = 0): number {
  const shownMs = Math.max(0, elapsedMs || 0);
  return penaltyPageAt(display, shownMs) === "detail" ? shownMs - penaltyDurationMs(display) / 2 : shownMs;
}

export function penaltySummaryLines({ explained, detail }: Penalty = {}): { top: string; bottom: string } {
  if (explained !== true || !detail) return { top: "", bottom: LABEL };
  const { topLine = "", bottomLine = LABEL } = detail;
  return { top: topLine.trim().toUpperCase(), bottom: bottomLine.trim().toUpperCase() };
}

export function penaltyStewardsHeadline(payload?: Penalty): string {
  const { top, bottom } = penaltySummaryLines(payload);
  return ["STEWARDS:", top, bottom].filter((line) => line !== "").join(" ");
}
