// Runs the dust in a battle's gap boxes. Marks on a box say which cloud is due; each mark starts one. A cloud has its
// own time line, so that a box rebuilt in the middle of it goes on where the old one was.

import type { PlaybackClock } from "../../../contract/feed";
import { COLOURS } from "../common/look";
import {
  animationTimingForPresentation,
  DEFAULT_PRESENTATION_CAP_MS,
  elapsedAt,
  LIVE_CLOCK,
  playbackRate,
  type RunningTime,
} from "../playback-clock";
import {
  BATTLE_DOTS_DURATION_MS,
  BATTLE_DOTS_EXIT_DURATION_MS,
  battleDotsEntryProgress,
  battleDotsExitProgress,
} from "./battle-dots-logic";
import { drawBattleDots } from "./battle-effects";
import { prefersStillness } from "./row-motion";

interface BattleDotsOptions {
  /** Where in its course the cloud starts. */
  elapsedMs?: number;
  clock?: PlaybackClock;
  /** The cloud belongs to a replay, whose next frame rebuilds it. */
  playback?: boolean;
}

/** A number alone says where in its course the cloud starts. */
type CloudStart = BattleDotsOptions | number;

interface DotsPhase extends RunningTime {
  durationMs: number;
  direction: "entry" | "exit";
}
interface GapBox extends HTMLElement {
  _battleDotsPhase?: DotsPhase | null;
  _battleDotsFrame?: number;
}

export function startBattleDotsAnimation(box: HTMLElement | null, options?: CloudStart): void {
  if (box?.dataset["dotsPending"] === "1") startCloud(box, "entry", options);
}

export function startBattleDotsExitAnimation(box: HTMLElement | null, options?: CloudStart): void {
  if (box?.dataset["dotsExitPending"] === "1") startCloud(box, "exit", options);
}

/** The canvas keeps what it shows. */
export function stopBattleDotsAnimation(box: GapBox): void {
  cancelAnimationFrame(box._battleDotsFrame ?? 0);
  box._battleDotsFrame = 0;
  box._battleDotsPhase = null;
}

/** How far the box's cloud has come, as a checkpoint stores it; its full length when none runs. */
export function captureBattleDotsAnimation(box: GapBox, now = performance.now()): number {
  return dotsElapsed(box, now);
}

export function battleDotsUsesPlaybackClock(options?: CloudStart): boolean {
  return typeof options === "object" && options.playback === true;
}

function startCloud(box: GapBox, direction: DotsPhase["direction"], options: CloudStart = {}): void {
  const canvas = box.querySelector("canvas");
  if (!canvas) return;
  delete box.dataset["dotsPending"];
  delete box.dataset["dotsExitPending"];
  if (direction === "exit") box.dataset["dotsExitStarted"] = "1";
  else delete box.dataset["dotsExitStarted"];
  stopBattleDotsAnimation(box);
  if (prefersStillness()) {
    box.classList.remove("battle-gap--enter");
    return;
  }

  const { elapsedMs = 0, clock = LIVE_CLOCK } =
    typeof options === "number" ? { elapsedMs: options } : options;
  const durationMs = direction === "exit" ? BATTLE_DOTS_EXIT_DURATION_MS : BATTLE_DOTS_DURATION_MS;
  const phase: DotsPhase = {
    elapsedMs: Math.min(Math.max(0, Number(elapsedMs) || 0), durationMs),
    durationMs,
    direction,
    atMs: performance.now(),
    clock: battleDotsUsesPlaybackClock(options) ? clock : null,
  };
  if (direction === "entry") placeNumberReveal(box, phase);
  box._battleDotsPhase = phase;
  drawCloud(box, canvas, phase, phase.elapsedMs);
  if (phase.elapsedMs >= durationMs) finishCloud(box, phase);
  else if (playbackRate(phase.clock) > 0) requestCloudFrame(box, canvas, phase);
}

function requestCloudFrame(box: GapBox, canvas: HTMLCanvasElement, phase: DotsPhase): void {
  box._battleDotsFrame = requestAnimationFrame((now) => {
    box._battleDotsFrame = 0;
    if (!box.isConnected) return;
    const elapsedMs = dotsElapsed(box, now);
    drawCloud(box, canvas, phase, elapsedMs);
    if (elapsedMs >= phase.durationMs) finishCloud(box, phase);
    else if (!phase.clock || elapsedMs < phase.elapsedMs + DEFAULT_PRESENTATION_CAP_MS) {
      requestCloudFrame(box, canvas, phase);
    }
  });
}

function drawCloud(box: HTMLElement, canvas: HTMLCanvasElement, phase: DotsPhase, elapsedMs: number): void {
  const progress =
    phase.direction === "exit" ? battleDotsExitProgress(elapsedMs) : battleDotsEntryProgress(elapsedMs);
  drawBattleDots(canvas, progress, colorOf(box, "left"), colorOf(box, "right"));
}

function finishCloud(box: GapBox, phase: DotsPhase): void {
  const canvas = box.querySelector("canvas");
  if (canvas) drawBattleDots(canvas, 1, "", "");
  box._battleDotsPhase = null;
  // From here on the style sheet shows the number plainly.
  if (phase.direction === "entry") box.classList.remove("battle-gap--enter");
}

function dotsElapsed(box: GapBox, now: number): number {
  const phase = box._battleDotsPhase;
  return phase ? Math.min(phase.durationMs, elapsedAt(phase, now)) : BATTLE_DOTS_DURATION_MS;
}

/** The number opens on the cloud's time line. */
function placeNumberReveal(box: HTMLElement, phase: DotsPhase): void {
  const number = box.querySelector<HTMLElement>(".battle-gap-value");
  if (!number) return;
  const timing = animationTimingForPresentation(phase.elapsedMs, BATTLE_DOTS_DURATION_MS, phase.clock);
  number.style.animationDuration = `${timing.durationMs}ms`;
  number.style.animationDelay = `${timing.delayMs}ms`;
  number.style.animationPlayState = timing.paused ? "paused" : "running";
  // The new delay counts from the animation's own start: one that has been running would leap ahead by its age.
  for (const animation of number.getAnimations()) animation.currentTime = 0;
}

function colorOf(box: HTMLElement, side: "left" | "right"): string {
  return box.style.getPropertyValue(`--battle-${side}-color`).trim() || COLOURS.text;
}
