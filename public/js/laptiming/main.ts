// The lap-timing page: takes in what the host sends, and draws the cards of the live session or of a replay.

import type { HighlightSnapshot, HostMessages, TimelinePresentation } from "../../../contract/feed";
import type { LivePositions } from "../../../contract/positions";
import type { TelemetryDelta } from "../../../contract/telemetry";
import { loadFlagStore } from "../driver-flag";
import type { RegionVisibility } from "../region-page";
import { connectWS, type FeedEventArguments } from "../ws-client";
import { cardContent } from "./card-content";
import {
  advanceCards,
  type CardRow,
  cardPlaces,
  createCardRow,
  isMoving,
  LAP_TIMING_MAX_CARDS,
  updateCards,
} from "./card-row";
import { resetAutoCardSelection } from "./card-selection";
import {
  applyPositions,
  applySessionInfo,
  type CardSession,
  createCardSession,
  createLapRecords,
  noteSession,
  timeCars,
} from "./card-session";
import { type CardView, createLapTimingCard } from "./card-view";
import { type FrameClock, hearLiveFrame, LIVE, sessionTimeAt } from "./clock";
import {
  captureLapTimingPresentation,
  type LapTimingPresentation,
  restoreLapTimingPresentation,
} from "./presentation";
import { createReplayedCards, type ReplayedCards } from "./replay";

const PREVIEW_MS = 6000;
const LONGEST_PREVIEW_MS = 30_000;
/** With sixty cars a checkpoint has 65 kB, and the host keeps four a second. */
const CHECKPOINT_EVERY_MS = 240;

const isGameTarget = new URLSearchParams(location.search).get("target") === "game";
const wrap = document.getElementById("lt-wrap")!;
const views = new Map<number, CardView>();
let flags: ParentNode | null = null;
let nextPicture = 0;
let nextTenth: ReturnType<typeof setTimeout> | undefined;

const settings = {
  isVisible: true,
  maxCards: LAP_TIMING_MAX_CARDS,
  isManual: false,
  manualDrivers: [] as string[],
  useFirstName: false,
  /** A kind of session that is not listed has cards. */
  sessionFilter: { RACE: false, WARMUP: false } as Record<string, boolean>,
  classFilter: "all" as "all" | "playerClass",
};

// The live session is followed during a replay too, so that its cards are there again at once.
const live = { session: createCardSession(), row: createCardRow() };
let liveClock: FrameClock = { sessionTime: 0, heardAt: 0, playback: LIVE };
let livePositions: LivePositions | null = null;
let replay: ReplayedCards | null = null;
let replayedSession: HostMessages["PlaybackSessionInfo"] | null = null;
let isPlaybackEnabled = false;
let isHighlightPlayback = false;

/** By the wall clock, as the live cards' own times. */
let previewEndsAt = 0;
let previewCar: number | null = null;
let previewTimer: ReturnType<typeof setTimeout> | undefined;

let reportedActivity: boolean | undefined;
let checkpointSentAt = 0;
let isInRegion = false;

void loadFlagStore().then((store) => {
  flags = store;
  draw();
});
const feed = connectWS({ client: "laptiming", onEvent });
addEventListener("tarvel:region-visibility", (event) => {
  const { visible } = (event as CustomEvent<RegionVisibility>).detail;
  // The host lists the graphic once it has cards. Nobody has seen those come in yet.
  const unseen = visible && !isInRegion ? live.row.visuals.values() : [];
  for (const visual of unseen) visual.entryStartedAt = Date.now();
  isInRegion = visible;
});

function onEvent(...[kind, payload]: FeedEventArguments): void {
  switch (kind) {
    case "SessionInfo":
      applySessionInfo(live.session, payload, settings.classFilter);
      break;
    case "SessionRestart":
    case "Disconnected":
      forgetLive();
      break;
    case "Telemetry":
      receiveTelemetry(payload);
      break;
    case "LivePositions":
      receivePositions(payload);
      break;
    case "LivePresentationBaseline":
      if (!isGameTarget) takeOverFromGame(payload);
      break;
    case "PlaybackModeState":
      isPlaybackEnabled = payload["laptiming"] === true;
      followPlayback();
      break;
    case "PlaybackSessionInfo":
      if (!isForCards(payload.targets)) break;
      // It may come before the first frame of its replay.
      replayedSession = payload;
      if (replay) applyReplayedSession(replay);
      break;
    case "HighlightSnapshot":
      if (isForCards(payload._playbackTargets)) receiveReplayedFrame(payload);
      break;
    case "HighlightSnapshotEnd":
      isHighlightPlayback = false;
      followPlayback();
      break;
    case "RegionConfig":
      limitToClass(payload.regions.bottom.classFilter);
      break;
    case "LaptimingConfig":
      applyConfig(payload);
      break;
    case "LaptimingPreview":
      showPreview(payload);
      break;
  }
}

// ---- Live

function receiveTelemetry(changes: TelemetryDelta): void {
  const { session } = live;
  Object.assign(session.telemetry, changes);
  const { SessionNum, SessionTime } = session.telemetry;
  noteSession(session, SessionNum);
  if (SessionTime !== undefined) liveClock = hearLiveFrame(liveClock, SessionTime, performance.now());
  timeCars(session, Date.now());
  bringUpToDate(live, Date.now());
  // A clock that stands is drawn with its next tenth.
  if (!replay && (views.size === 0 || isMoving(live.row, session, Date.now()))) drawMoment();
  if (isGameTarget && !replay && isOn(session) && feed.isOpen()) sendDueCheckpoint();
}

function receivePositions(payload: LivePositions): void {
  const targets = payload._playbackTargets;
  if (targets || isHighlightPlayback) {
    if (!replay || !isForCards(targets)) return;
    applyPositions(replay.session, payload);
    // While the replay stands still, nothing else would show the new places.
    drawMoment();
    return;
  }
  livePositions = payload;
  noteSession(live.session, payload.meta?.sessionNum);
  applyPositions(live.session, payload);
}

/** The simulator may still name the best laps of the session before. */
function forgetLive(): void {
  const { drivers, document, flairs, tyreMap } = live.session;
  live.session = {
    ...createCardSession(),
    drivers,
    document,
    flairs,
    tyreMap,
    laps: createLapRecords(true),
  };
  live.row = createCardRow();
  livePositions = null;
  isHighlightPlayback = false;
  endPreview();
  followPlayback();
  draw();
}

/** A page in the stream that was opened later shows the same cards as the one over the game. */
function takeOverFromGame({ baselineSessionNum, presentations }: HostMessages["LivePresentationBaseline"]) {
  const { session, row } = live;
  const isSameSession = (session.telemetry.SessionNum ?? baselineSessionNum) === baselineSessionNum;
  const stored = presentations["laptiming"] as LapTimingPresentation | undefined;
  if (!isSameSession || !stored) return;
  // Else the next running order would seem to belong to another session, and clear all of it.
  noteSession(session, baselineSessionNum);
  restoreLapTimingPresentation(session, row, stored, Date.now());
  if (livePositions) applyPositions(session, livePositions);
  timeCars(session, Date.now());
  draw();
}

function sendDueCheckpoint(): void {
  const { SessionNum, SessionTime } = live.session.telemetry;
  if (Date.now() - checkpointSentAt < CHECKPOINT_EVERY_MS) return;
  checkpointSentAt = Date.now();
  const checkpoint: TimelinePresentation = {
    overlay: "laptiming",
    sessionNum: Number(SessionNum),
    sessionTime: Number(SessionTime),
    state: captureLapTimingPresentation(live.session, live.row, Date.now()),
  };
  feed.send("TimelinePresentation", checkpoint);
}

// ---- Replay

/** Without a list it is for everyone. */
function isForCards(targets: Record<string, boolean> | undefined): boolean {
  return !targets || targets["laptiming"] === true;
}

function followPlayback(): void {
  const isActive = isPlaybackEnabled || isHighlightPlayback;
  if (isActive === Boolean(replay)) return;
  replay = isActive ? createReplayedCards() : null;
  if (replay) applyReplayedSession(replay);
  else replayedSession = null;
  // A card that both have would seem to change its place and its driver's position.
  for (const carIdx of views.keys()) removeView(carIdx);
  draw();
}

function applyReplayedSession({ session, takeRawReplay }: ReplayedCards): void {
  if (replayedSession?._rawReplay) takeRawReplay();
  applySessionInfo(session, replayedSession?.sessionInfo ?? live.session.document, settings.classFilter);
}

function receiveReplayedFrame(snapshot: HighlightSnapshot): void {
  if (!snapshot._playbackTargets) isHighlightPlayback = true;
  followPlayback();
  replay?.take(snapshot, performance.now());
  draw();
}

// ---- Settings

function applyConfig(config: HostMessages["LaptimingConfig"]): void {
  settings.isVisible = config.visible ?? settings.isVisible;
  settings.useFirstName = config.useFirstName ?? settings.useFirstName;
  settings.manualDrivers = config.manualDrivers ?? settings.manualDrivers;
  Object.assign(settings.sessionFilter, config.sessionFilter);
  if (config.maxCards !== undefined) {
    const count = Number(config.maxCards) || LAP_TIMING_MAX_CARDS;
    settings.maxCards = Math.max(1, Math.min(LAP_TIMING_MAX_CARDS, count));
  }
  if (config.autoMode !== undefined && settings.isManual === config.autoMode) {
    settings.isManual = !config.autoMode;
    for (const { row, session } of replay ? [live, replay] : [live]) resetAutoCardSelection(row, session);
  }
  const opacity = isGameTarget ? config.opacity : config.obsOpacity;
  if (opacity !== undefined) wrap.style.opacity = String(opacity / 100);
  draw();
}

function limitToClass(classFilter: "all" | "playerClass"): void {
  if (classFilter === settings.classFilter) return;
  settings.classFilter = classFilter;
  // Bests of the other classes must not stay.
  for (const { session } of replay ? [live, replay] : [live]) {
    session.laps = createLapRecords();
    applySessionInfo(session, session.document, classFilter);
  }
  if (livePositions) applyPositions(live.session, livePositions);
  draw();
}

/** Shows one card whatever the settings say, but for a graphic that is switched off. */
function showPreview({
  _controlRemainingMs,
  previewDurationMs,
  previewCarIdx,
}: HostMessages["LaptimingPreview"]) {
  const asked = Number(_controlRemainingMs ?? previewDurationMs ?? PREVIEW_MS);
  const durationMs = Math.max(0, Math.min(LONGEST_PREVIEW_MS, Number.isFinite(asked) ? asked : PREVIEW_MS));
  endPreview();
  previewEndsAt = Date.now() + durationMs;
  previewCar = previewCarIdx ?? null;
  previewTimer = setTimeout(() => {
    endPreview();
    draw();
  }, durationMs);
  draw();
}

function endPreview(): void {
  clearTimeout(previewTimer);
  previewEndsAt = 0;
  previewCar = null;
}

// ---- Drawing

/** With new frames and settings. */
function draw(): void {
  bringUpToDate(replay ?? live, presentationNow());
  drawMoment();
}

/**
 * Goes on by itself as long as there are cards: with every picture of the browser while something moves, else with the
 * clocks. Every picture costs a look at each form in the cards' backgrounds.
 */
function drawMoment(): void {
  cancelAnimationFrame(nextPicture);
  clearTimeout(nextTenth);
  const wallMs = performance.now();
  const { session, row } = replay ?? live;
  const now = presentationNow();
  const sessionTime = replay ? replay.sessionTime(wallMs) : sessionTimeAt(liveClock, wallMs);
  if (replay?.hasEnded) bringUpToDate(replay, now);
  else advanceCards(row, session, now);

  const places = cardPlaces(row, now);
  for (const place of places) {
    const view = viewOf(place.carIdx);
    const content = cardContent(session, place.carIdx, {
      now,
      sessionTime,
      useFirstName: settings.useFirstName,
    });
    view.move(place);
    if (content) view.write(content, flags);
  }
  const shown = new Set(places.map(({ carIdx }) => carIdx));
  for (const carIdx of views.keys()) if (!shown.has(carIdx)) removeView(carIdx);

  document.documentElement.classList.toggle("playback-motion-paused", replay?.isPaused === true);
  wrap.classList.toggle("is-off", !settings.isVisible);
  reportActivity(places.length > 0);
  nextPicture = 0;
  if (places.length === 0 || replay?.isPaused) return;
  if (isMoving(row, session, now)) nextPicture = requestAnimationFrame(drawMoment);
  else nextTenth = setTimeout(drawMoment, 100 - (wallMs % 100));
}

/** Milliseconds, by the wall clock or by the replay's. */
function presentationNow(): number {
  return replay ? replay.now(performance.now()) : Date.now();
}

/** Laps are measured without cards too, so that cards which are switched on again know them. */
function bringUpToDate({ row, session }: { row: CardRow; session: CardSession }, now: number): void {
  const maxCards = isOn(session) ? settings.maxCards : 0;
  updateCards(row, session, { ...settings, maxCards, previewCars: previewCars(session) }, now);
}

function isOn({ mode }: CardSession): boolean {
  if (isPreviewing()) return true;
  return settings.isVisible && mode !== "" && settings.sessionFilter[mode] !== false;
}

function isPreviewing(): boolean {
  return Date.now() < previewEndsAt;
}

function previewCars(session: CardSession): (number | null | undefined)[] | null {
  if (!isPreviewing()) return null;
  return [previewCar, live.session.telemetry.CamCarIdx, ...session.drivers.keys()];
}

function viewOf(carIdx: number): CardView {
  let view = views.get(carIdx);
  if (!view) {
    view = createLapTimingCard(carIdx);
    views.set(carIdx, view);
    wrap.append(view.element);
  }
  return view;
}

function removeView(carIdx: number): void {
  views.get(carIdx)?.element.remove();
  views.delete(carIdx);
}

/** The host gives the region to a graphic that is active. */
function reportActivity(isActive: boolean): void {
  if (isActive === reportedActivity) return;
  reportedActivity = isActive;
  feed.setOverlayActive(isActive);
}
