// Draws one pit-stop card.

import type { PitCard } from "../../contract/feed";
import { inCapitals } from "./common/drivers";
import { CARD_BACKGROUND } from "./common/look";
import { writeRunningDigits } from "./common/running-digits";
import { surnameForms, writeFitted } from "./common/text-fit";
import { setText } from "./common/write";
import { setDriverFlag } from "./driver-flag";
import { driverAccentColor, readableDriverColor } from "./driver-format";
import { motionBackgroundMarkup } from "./motion-background";
import type { DrawnMoment } from "./page/showing";
import {
  advancePresentationMs,
  DEFAULT_PRESENTATION_CAP_MS,
  elapsedAt,
  type MaybeClock,
} from "./playback-clock";
import { truncatedClock, truncatedFixed } from "./time-format";

export const PIT_CARD_ENTER_MS = 700;
export const PIT_CARD_EXIT_MS = 300;
/** When no news comes, the clock stands rather than telling a time that nobody has measured. */
const LIVE_CLOCK_RUNS_ON_MS = 200;
const LONGEST_DELAY_S = 0.2;
const NAME_ROOM_PX = 132;

export function createPitCard() {
  const element = document.createElement("section");
  element.className = "pit-card";
  element.innerHTML = `
<div class="pit-card__surface">
  ${motionBackgroundMarkup("pit-background")}
  <div class="pit-card__header">
    <div class="pit-card__position"></div>
    <div class="pit-card__flag"></div>
    <div class="pit-card__name"></div>
  </div>
  <div class="pit-card__line"></div>
  <div class="pit-card__body"><div class="pit-card__label"></div><div class="pit-card__value"></div></div>
  <div class="pit-card__entry-tint"></div>
  <div class="pit-card__entry-dots"></div>
</div>`;
  const part = (name: string) => element.querySelector<HTMLElement>(`.pit-card__${name}`)!;
  const [position, flag, name, label, value] = ["position", "flag", "name", "label", "value"].map(part);
  let lastSeconds = 0;

  return {
    element,

    write(
      { content: card, sinceNewsMs }: DrawnMoment<PitCard>,
      { isLive, flags }: { isLive: boolean; flags: ParentNode | null },
    ): void {
      element.classList.toggle("playback-controlled", !isLive);
      element.style.setProperty("--slot", String(card.slot));
      element.style.setProperty("--pit-driver-color", readableDriverColor(card.colors, CARD_BACKGROUND));
      element.style.setProperty("--pit-accent-color", driverAccentColor(card.colors));
      setText(position!, card.position > 0 ? String(card.position) : "–");
      position!.classList.toggle("pit-card__position--leader", card.position === 1);
      position!.classList.toggle("pit-card__position--camera", card.position !== 1 && card.isCamTarget);
      if (flags) setDriverFlag(flag!, card.flairName, flags);
      writeFitted(name!, surnameForms(inCapitals(card.name || "driver")), NAME_ROOM_PX);
      element.classList.toggle("service-result", card.phase === "service");
      element.classList.toggle("lane-final", card.phase === "final" || card.phase === "driveThrough");
      setText(label!, card.phase === "service" ? "STOP" : "PIT LANE");
      const runsOnMs = isLive ? Math.min(sinceNewsMs, LIVE_CLOCK_RUNS_ON_MS) : sinceNewsMs;
      const time = timeOn(card, runsOnMs / 1000);
      writeRunningDigits(value!, time);
      // Repairs may last for many minutes.
      value!.classList.toggle("is-long", time.length > (card.phase === "service" ? 6 : 7));
    },
  };

  function timeOn({ phase, pitLaneSeconds, serviceSeconds = 0 }: PitCard, sinceNews: number): string {
    if (phase === "service") return stopwatch(serviceSeconds);
    if (phase !== "lane") return truncatedFixed(Math.max(0, pitLaneSeconds), 3);
    const seconds = pitLaneSeconds + sinceNews;
    // News comes in fits and starts, and no stopwatch steps back. Only a replay goes back further.
    const isLate = seconds < lastSeconds && seconds > lastSeconds - LONGEST_DELAY_S;
    if (!isLate) lastSeconds = seconds;
    return stopwatch(lastSeconds);
  }
}

function stopwatch(seconds: number): string {
  return seconds < 60 ? truncatedFixed(Math.max(0, seconds), 1) : truncatedClock(seconds, 1);
}

// ---- For whoever runs the cards from outside

export { transitionState as pitStopAnimationState } from "./playback-clock";

/** Of a card that comes or leaves. */
export interface PitCardPhase {
  elapsedMs: number;
  /** When it was so far, by the page's own clock. */
  anchorAt: number;
  clock: MaybeClock;
  /** Without news a replayed one runs on for a moment only. */
  playback: boolean;
}

export function pitStopPhaseElapsed(phase: PitCardPhase | null | undefined, now = 0): number {
  if (!phase) return 0;
  const { anchorAt: atMs, playback, ...place } = phase;
  return elapsedAt(
    { ...place, atMs },
    now,
    playback ? DEFAULT_PRESENTATION_CAP_MS : Number.POSITIVE_INFINITY,
  );
}

/** What the clock of a card in the lane shows so long after the host's last word. */
export function pitStopTimerSeconds(
  told: number,
  sinceMs: number,
  { playback = false, clock }: { playback?: boolean; clock?: MaybeClock } = {},
): number {
  const longestMs = playback ? DEFAULT_PRESENTATION_CAP_MS : LIVE_CLOCK_RUNS_ON_MS;
  return advancePresentationMs(Math.max(0, told) * 1000, sinceMs, clock, longestMs) / 1000;
}

/** What the page notes of its cards for replays. */
export interface PitstopPresentationState {
  version: 1;
  active: { slot: number; id: string; elapsedMs: number }[];
  departures: { card: PitCard; elapsedMs: number }[];
}

/** Those that stand by their place, and those that leave by their id. */
export function indexPitStopPresentation(state: Partial<PitstopPresentationState> | null | undefined) {
  const { active = [], departures = [] } = state ?? {};
  return {
    active: new Map(
      active.flatMap((card) => {
        const slot = Number(card.slot ?? Number.NaN);
        return Number.isFinite(slot) ? [[slot, card]] : [];
      }),
    ),
    departures: new Map(
      departures.flatMap((one) => (one.card?.id == null ? [] : [[String(one.card.id), one]])),
    ),
  };
}
