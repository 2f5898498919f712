// The corner that the car on camera drives through.

import type { HostMessages } from "../../contract/feed";
import { FALTERS_S } from "../../contract/telemetry";
import { setText } from "./common/write";
import {
  buildCornerZones,
  type CornerZone,
  findActiveCorner,
  findIncidentCorner,
  placeOnTrack,
} from "./corner-logic";
import {
  advanceCornerPresentation,
  CORNER_ENTER_PHASE_MS,
  CORNER_EXIT_PHASE_MS,
  type CornerPresentation,
  type CornerState,
  captureCornerPresentation,
  cornerAnimationElapsedMs,
  cornerLabel,
  cornerPlaybackElapsedMs,
  HIDDEN_CORNER,
  normalizeCornerPresentation,
} from "./corner-presentation";
import { dimPage, leanOn, openGraphic } from "./page/graphic-page";
import type { Race } from "./page/race-source";
import type { MaybeClock } from "./playback-clock";
import { loadTrackGeometry } from "./track-geometry";

/** Called up by hand where no corner is known. */
const SAMPLE_LABEL = "23";
/** The page's class while the operator has the graphic off. */
const HIDDEN = "corner-hidden";
/** A corner stays on screen for so long at least. On a short oval a car is through before anybody could read its number. */
const SHOWN_AT_LEAST_MS = 1200;

const stage = document.querySelector<HTMLElement>(".corner-stage")!;
const graphic = stage.querySelector<HTMLElement>(".corner-graphic")!;
const number = stage.querySelector<HTMLElement>("#cornerNumber")!;

const state: CornerState = {
  ...HIDDEN_CORNER,
  transitionStartedAt: 0,
  transitionDurationMs: 0,
};
/** A label that changes while it closes keeps the closing that has begun. */
let closingSinceMs = 0;
let replayed: { from: CornerPresentation; clock: MaybeClock; atMs: number } | null = null;
/** Called up by hand; without a label of its own it shows the corner on camera, or the last one passed. */
let byHand: { label: string | null } | null = null;
let previewTimer: ReturnType<typeof setTimeout> | undefined;
let picture = 0;

/** The car on camera, where it was last: connections falter. */
let seen = { carIdx: -1, place: null as number | null, atMs: 0 };

let track = "";
let isTrackLoading = false;
let zones: CornerZone[] = [];

const page = openGraphic("corner", {
  race: {
    begin: beginRace,
    sessionInfo: applyTrackSession,
    frame: updateFromTelemetry,
    positions: updateFromTelemetry,
  },
  hears: {
    CornerPreview: callUp,
    CornerConfig(settings) {
      dimPage(settings, { hidden: HIDDEN, opacity: "--corner-opacity" });
      draw();
    },
    RegionConfig: ({ regions }) => leanOn(stage, regions.right),
  },
});

declare global {
  interface Window {
    /** For the browser's console. */
    __cornerPreview(isOn: unknown): void;
  }
}
window.__cornerPreview = (isOn) => callUp({ active: Boolean(isOn), label: SAMPLE_LABEL });

function beginRace({ isLive }: Race, why: string): void {
  replayed = null;
  seen.carIdx = -1;
  if (isLive && why === "restart") setCorner(null);
  else change(HIDDEN_CORNER);
  draw();
}

function updateFromTelemetry(race: Race): void {
  if (race.isLive) {
    setCorner(byHand ? labelByHand(race) : (cornerLabelFromTelemetry(race) ?? labelBeingRead(race)));
  } else {
    // Without a page over the game nobody has noted how the label came.
    const derived = { phase: "stable", currentLabel: cornerLabelFromTelemetry(race) };
    const from = normalizeCornerPresentation(race.stored) ?? normalizeCornerPresentation(derived)!;
    replayed = { from, clock: race.clock, atMs: performance.now() };
  }
  draw();
  if (!byHand) page.sendCheckpoint(captureCornerPresentation(state, performance.now()));
}

function callUp({ active = true, label, durationMs = 0 }: HostMessages["CornerPreview"]): void {
  clearTimeout(previewTimer);
  if (active && (!byHand || replayed)) change(HIDDEN_CORNER);
  byHand = active ? { label: cornerLabel(label) } : null;
  if (active && durationMs > 0) {
    previewTimer = setTimeout(() => callUp({ active: false }), durationMs);
  }
  if (!active) {
    updateFromTelemetry(page.race);
    return;
  }
  // Until the replay's next frame.
  replayed = null;
  setCorner(labelByHand(page.race));
  draw();
}

// ---- Which corner

function cornerLabelFromTelemetry(race: Race): string | null {
  const shown = replayed ? replayed.from.currentLabel : state.currentLabel;
  return findActiveCorner(zones, placeOnCamera(race), shown)?.label ?? null;
}

function labelByHand(race: Race): string | null {
  if (byHand?.label) return byHand.label;
  if (isTrackLoading) return null;
  return findIncidentCorner(zones, placeOnCamera(race))?.label || SAMPLE_LABEL;
}

/** Of the corner that the car has just left, until it or another car is anywhere else. */
function labelBeingRead(race: Race): string | null {
  const { phase, currentLabel, transitionStartedAt } = state;
  const isRead = phase === "stable" && performance.now() - transitionStartedAt >= SHOWN_AT_LEAST_MS;
  if (isRead || phase === "exiting") return null;
  // Many a pit lane begins in the last corner.
  const place = placeOnTrack({ ...race.frame, CarIdxOnPitRoad: [] }, seen.carIdx) ?? seen.place;
  return findIncidentCorner(zones, place)?.label === currentLabel ? currentLabel : null;
}

function placeOnCamera({ frame, positions, isLive }: Race): number | null {
  const carIdx = frame.CamCarIdx ?? positions?.meta.camCarIdx ?? -1;
  const place = placeOnTrack(frame, carIdx);
  const isMissing = place === null && !frame.CarIdxOnPitRoad?.[carIdx];
  const isFaltering = performance.now() - seen.atMs <= FALTERS_S * 1000;
  if (isLive && isMissing && carIdx === seen.carIdx && isFaltering) return seen.place;
  seen = { carIdx, place, atMs: performance.now() };
  return place;
}

async function applyTrackSession({ sessionInfo }: Race): Promise<void> {
  const { TrackID: trackId, TrackNumTurns: turnCount } = sessionInfo?.WeekendInfo ?? {};
  const wanted = `${trackId} ${turnCount}`;
  if (track === wanted) return;
  track = wanted;
  isTrackLoading = true;
  const geometry = await loadTrackGeometry(trackId, { turnCount }).catch(() => null);
  if (track !== wanted) return;
  isTrackLoading = false;
  zones = buildCornerZones(geometry?.corners ?? []);
  updateFromTelemetry(page.race);
}

// ---- How it comes and goes

function setCorner(label: string | null): void {
  moveOn();
  if (label === state.targetLabel) return;
  const isHidden = state.phase === "hidden";
  change({
    phase: isHidden ? "entering" : "exiting",
    currentLabel: isHidden ? label : state.currentLabel,
    targetLabel: label,
    transitionRemainingMs: isHidden ? CORNER_ENTER_PHASE_MS : CORNER_EXIT_PHASE_MS,
  });
}

function moveOn(): void {
  const next = advanceCornerPresentation(captureCornerPresentation(state, performance.now()));
  if (next && next.phase !== state.phase) change(next);
}

function change({ transitionRemainingMs, ...next }: CornerPresentation): void {
  const nowMs = performance.now();
  if (next.phase === "exiting" && state.phase !== "exiting") closingSinceMs = nowMs;
  Object.assign(state, next, { transitionStartedAt: nowMs, transitionDurationMs: transitionRemainingMs });
}

function draw(): void {
  cancelAnimationFrame(picture);
  moveOn();
  const nowMs = performance.now();
  const isHidden = document.body.classList.contains(HIDDEN);
  const { phase, currentLabel, movedMs, isMoving } = replayed ? replayedAt(nowMs) : liveAt(nowMs);
  graphic.className = phase === "stable" ? "corner-graphic" : `corner-graphic is-${phase}`;
  graphic.ariaHidden = String(phase === "hidden");
  graphic.style.setProperty("--moved", `${movedMs}ms`);
  if (currentLabel !== null) setText(number, currentLabel);
  if (isMoving) picture = requestAnimationFrame(draw);
  page.reportActivity(page.race.isLive && !byHand && !isHidden && phase !== "hidden");
}

function liveAt(nowMs: number) {
  const { phase, currentLabel, transitionStartedAt } = state;
  const movedMs = nowMs - (phase === "exiting" ? closingSinceMs : transitionStartedAt);
  return { phase, currentLabel, movedMs, isMoving: phase === "entering" || phase === "exiting" };
}

function replayedAt(nowMs: number) {
  const { from, clock, atMs } = replayed!;
  const elapsedMs = cornerPlaybackElapsedMs(clock, nowMs - atMs);
  const shown = advanceCornerPresentation(from, elapsedMs)!;
  const runsOn = cornerPlaybackElapsedMs(clock, nowMs - atMs + 1) > elapsedMs;
  const isMoving = runsOn && shown.transitionRemainingMs > 0;
  return { ...shown, movedMs: cornerAnimationElapsedMs(shown), isMoving };
}
