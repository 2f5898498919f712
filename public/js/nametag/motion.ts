// Brings the card on screen, holds it there and takes it off: live by timers, in a replay as the replay's clock says.
// The style sheet does the moving. Here it is only told which way, and how far the card has come already.

import { type MaybeClock, normalizePlaybackClock, playbackClockSignature } from "../playback-clock";
import { tagGroup } from "./card";
import {
  captureNameTagPresentation,
  NAMETAG_ENTER_PHASE_MS,
  type NameTagPhase,
  type NameTagPresentation,
  type NameTagVisual,
  nameTagPlaybackCheckpointKey,
  nameTagPlaybackNeedsFrame,
  nameTagPlaybackVisual,
  normalizeNameTagPresentation,
  shouldStartNameTagHide,
} from "./presentation";

export interface TagMotion {
  readonly phase: NameTagPhase;
  /** Until the card leaves by itself. */
  readonly leftMs: number;
  /** Another graphic, or a sequence, has the region: the card stands still. */
  readonly isSuspended: boolean;
  showTag(): void;
  hideTag(): void;
  /** Off at once: nobody is to see it leave. */
  finishHide(): void;
  /** How long the card that has just come stays. */
  scheduleShowTimer(ms: number): void;
  /** Answers how long it has stood still, in milliseconds. */
  setRegionPresentationPaused(isPaused: boolean): number;
  capture(carIdx: number): NameTagPresentation;
  /** Draws the card as a replayed moment had it, and lets it run on with the replay's clock. */
  restorePlaybackVisual(
    presentation: NameTagPresentation,
    clock: MaybeClock,
    moment: { sessionNum?: unknown; sessionTime?: unknown },
  ): void;
}

interface ReplayAnchor {
  presentation: NameTagPresentation;
  clock: MaybeClock;
  atMs: number;
  key: string | null;
  clockKey: string;
}

/** A little longer than the exit, so that its last frame is drawn. */
const HIDE_END_MS = 360;
/** The background's drift is put right only when a viewer could notice. */
const DRIFT_TOLERANCE_MS = 100;

export function createTagMotion(events: {
  onActivity(isActive: boolean): void;
  /** The card has left. */
  onHidden(): void;
}): TagMotion {
  let phase: NameTagPhase = "hidden";
  let shownAt = 0;
  let hiddenAt = 0;
  let suspendedAt: number | null = null;
  let anchor: ReplayAnchor | null = null;
  let frame = 0;
  const showTimer = createHoldableTimer(hideTag);
  let exitTimer: ReturnType<typeof setTimeout> | undefined;

  function showTag(): void {
    stopPlaybackVisualControl();
    shownAt = performance.now();
    const cards = tagGroup();
    for (const card of cards) card.classList.remove("show", "hide");
    settleStyles(cards);
    for (const card of cards) {
      setOffsets(card, 0, 0);
      card.classList.add("show");
    }
    phase = "showing";
    clearTimeout(exitTimer);
    events.onActivity(true);
  }

  function hideTag(): void {
    showTimer.cancel();
    stopPlaybackVisualControl();
    if (!shouldStartNameTagHide(phase)) return;
    if (suspendedAt !== null) {
      // Nobody sees it leave, and the region must not be kept for it.
      finishHide();
      return;
    }
    // Its parts may still be coming in: they go on while it leaves.
    for (const card of tagGroup()) {
      card.style.setProperty("--nt-exit-offset", "0ms");
      card.classList.add("hide");
    }
    phase = "hiding";
    hiddenAt = performance.now();
    exitTimer = setTimeout(finishHide, HIDE_END_MS);
  }

  function finishHide(): void {
    showTimer.cancel();
    clearTimeout(exitTimer);
    phase = "hidden";
    for (const card of tagGroup()) card.classList.remove("show", "hide");
    events.onActivity(false);
    events.onHidden();
  }

  function setRegionPresentationPaused(isPaused: boolean): number {
    const now = performance.now();
    for (const card of tagGroup()) card.classList.toggle("region-paused", isPaused);
    if (suspendedAt === null) {
      suspendedAt = now;
      showTimer.hold();
      cancelAnimationFrame(frame);
      return 0;
    }
    // What began during the pause has not run at all yet.
    const pausedSince = suspendedAt;
    const afterPause = (began: number) => began + now - Math.max(began, pausedSince);
    suspendedAt = null;
    shownAt = afterPause(shownAt);
    showTimer.release();
    if (anchor) {
      anchor.atMs = afterPause(anchor.atMs);
      drawReplayed(now);
    }
    return now - pausedSince;
  }

  function restorePlaybackVisual(
    given: NameTagPresentation,
    clock: MaybeClock,
    moment: { sessionNum?: unknown; sessionTime?: unknown },
  ): void {
    let presentation = normalizeNameTagPresentation(given);
    if (!presentation) return;
    // A live exit in progress is taken over.
    clearTimeout(exitTimer);
    const now = performance.now();
    const key = nameTagPlaybackCheckpointKey(presentation, moment);
    const clockKey = playbackClockSignature(clock);
    if (anchor?.key === key) {
      if (anchor.clockKey === clockKey) return;
      // Paused, resumed or at another speed: the card goes on from where it has come to.
      presentation = nameTagPlaybackVisual(anchor.presentation, anchor.clock, now - anchor.atMs);
    }
    anchor = { presentation: presentation!, clock, atMs: now, key, clockKey };
    drawReplayed(now);
    placeBackground(anchor);
  }

  /** Also for the following frames, as long as anything moves. */
  function drawReplayed(now: number): void {
    cancelAnimationFrame(frame);
    if (!anchor) return;
    const visual = nameTagPlaybackVisual(anchor.presentation, anchor.clock, now - anchor.atMs);
    if (!visual) return;
    applyPlaybackVisual(visual);
    phase = visual.phase;
    events.onActivity(phase !== "hidden");
    if (suspendedAt === null && nameTagPlaybackNeedsFrame(visual, anchor.clock)) {
      frame = requestAnimationFrame(drawReplayed);
    }
  }

  /** From here on the card's motions run by themselves, from where the replay has left them. */
  function stopPlaybackVisualControl(): void {
    cancelAnimationFrame(frame);
    if (!anchor) return;
    anchor = null;
    for (const card of tagGroup()) {
      card.classList.remove("playback-controlled", "playback-hidden");
      card.querySelector(".nt-background")?.classList.remove("is-paused");
    }
    if (phase === "hiding") exitTimer = setTimeout(finishHide, HIDE_END_MS);
  }

  return {
    get phase() {
      return phase;
    },
    get leftMs() {
      return showTimer.leftMs;
    },
    get isSuspended() {
      return suspendedAt !== null;
    },
    showTag,
    hideTag,
    finishHide,
    scheduleShowTimer: showTimer.start,
    setRegionPresentationPaused,
    capture: (carIdx) =>
      captureNameTagPresentation({ carIdx, phase, shownAt, hiddenAt }, suspendedAt ?? performance.now()),
    restorePlaybackVisual,
  };
}

function setOffsets(card: HTMLElement, phaseMs: number, exitMs: number): void {
  card.style.setProperty("--nt-phase-offset", `${phaseMs}ms`);
  card.style.setProperty("--nt-exit-offset", `${exitMs}ms`);
}

/** Without it, a class that comes back in the same moment would not begin its animations anew. */
function settleStyles(cards: HTMLElement[]): void {
  void cards[0]?.offsetHeight;
}

/** All animations are held, and only the offsets place them. */
function applyPlaybackVisual({ phase, showOffsetMs, exitOffsetMs = 0 }: NameTagVisual): void {
  const cards = tagGroup();
  if (cards.some((card) => !card.classList.contains("playback-controlled"))) {
    // A live animation would keep what it has already run.
    for (const card of cards) card.classList.remove("show", "hide");
    settleStyles(cards);
  }
  for (const card of cards) {
    setOffsets(card, showOffsetMs ?? NAMETAG_ENTER_PHASE_MS, exitOffsetMs);
    card.classList.add("playback-controlled");
    card.classList.toggle("show", phase !== "hidden");
    card.classList.toggle("hide", phase === "hiding");
    card.classList.toggle("playback-hidden", phase === "hidden");
  }
}

/** The panel behind the card drifts with the replay too. */
function placeBackground({ presentation, clock }: ReplayAnchor): void {
  const { paused, speed } = normalizePlaybackClock(clock);
  for (const card of tagGroup()) {
    const background = card.querySelector(".nt-background");
    background?.classList.toggle("is-paused", paused);
    if (presentation.phase !== "showing") continue;
    for (const loop of background?.getAnimations({ subtree: true }) ?? []) {
      if (!paused) loop.playbackRate = speed;
      const isOff = Math.abs(Number(loop.currentTime) - presentation.elapsedMs) > DRIFT_TOLERANCE_MS;
      if (paused || isOff) loop.currentTime = presentation.elapsedMs;
    }
  }
}

/** Runs out once. While it is held, its time stands still. */
function createHoldableTimer(onEnd: () => void) {
  let timeout: ReturnType<typeof setTimeout> | undefined;
  let endsAt = 0;
  /** Only while it is held. */
  let heldMs: number | null = null;
  let isHeld = false;

  function cancel(): void {
    clearTimeout(timeout);
    timeout = undefined;
    heldMs = null;
  }
  function start(ms: number): void {
    cancel();
    if (isHeld) {
      heldMs = ms;
      return;
    }
    endsAt = performance.now() + ms;
    timeout = setTimeout(() => {
      timeout = undefined;
      onEnd();
    }, ms);
  }
  return {
    start,
    cancel,
    hold(): void {
      isHeld = true;
      if (timeout === undefined) return;
      const leftMs = Math.max(0, endsAt - performance.now());
      cancel();
      heldMs = leftMs;
    },
    release(): void {
      isHeld = false;
      if (heldMs !== null) start(heldMs);
    },
    get leftMs(): number {
      return heldMs ?? (timeout === undefined ? 0 : endsAt - performance.now());
    },
  };
}
