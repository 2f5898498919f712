// The tower's page: decides for every message whether live or replayed data rules, brings it into the state, and draws.

import {
  type HighlightSnapshot,
  type PlaybackClock,
  type TimelinePresentation,
  TOWER_MODES,
  type TowerConfigMessage,
  type TowerMode,
} from "../../../contract/feed";
import type { LivePositions, PositionsMeta } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { TelemetryDelta } from "../../../contract/telemetry";
import { loadFlagStore } from "../driver-flag";
import { connectWS, type FeedClient, type FeedEventArguments } from "../ws-client";
import {
  applyFlagBits,
  applySessionInfo,
  applyTelemetry,
  applyTimeRemain,
  noteSession,
  resetAdapterState,
} from "./adapters";
import {
  applyBattleConfig,
  type BattlePresentation,
  captureBattlePresentation,
  prepareBattle,
  renderBattle,
  resetBattle,
  restoreBattlePresentation,
  selectedBattleCars,
  setBattleManual,
  updateBattle,
} from "./battle";
import { createRowDOM, showFlagsFrom, updateRowDOM } from "./dom";
import { allEligibleDriversFinished } from "./finish-mode-logic";
import { styleGaps } from "./gap-fit";
import { renderHeaderText, updateSeriesLogo } from "./header";
import { endExpiredMode, resetModes, showUntimed, startDueModes } from "./modes";
import type { PositionArrowState } from "./position-arrow-logic";
import {
  captureArrowPresentation,
  flipReorder,
  prepareWedges,
  requestRender,
  resetRenderState,
  restoreArrowPresentation,
} from "./render";
import { type CapturedMotion, captureRowMotion, restoreRowMotion } from "./row-motion";
import { buildTowerRows, PB_FLASH_MS, PB_GREEN, type RowBuildOptions } from "./rows";
import {
  driverByIdx,
  els,
  type GapMode,
  improvedAt,
  NO_HAZARD,
  previousBestLap,
  state,
  type TowerDisplayMode,
  type TowerRow,
} from "./state";

const LIVE_CLOCK: PlaybackClock = Object.freeze({ paused: false, speed: 1 });
const HELD_CLOCK: PlaybackClock = Object.freeze({ paused: true, speed: 0 });

/** What the tower showed at one moment, so that a replay can show it again. */
interface TowerPresentation {
  towerMode: TowerDisplayMode;
  towerModeElapsedMs: number;
  towerModeQueue: TowerDisplayMode[];
  prevLeaderLap: number;
  previousBestLap: [carIdx: number, lapTime: number][];
  improved: [carIdx: number, lapTime: number, remainingMs: number][];
  battle: BattlePresentation;
  arrows: PositionArrowState;
  rowMotion: CapturedMotion[];
}

const parameters = new URLSearchParams(location.search);
const isGameTarget = parameters.get("target") === "game";
const rowElements = new Map<number, HTMLElement>();

let feed: FeedClient | null = null;
/** Of the last frame that was applied. */
let shownPositions: LivePositions["positions"] = [];
let flashTimer: ReturnType<typeof setTimeout> | undefined;

// Kept up to date while a replay rules the tower, so that it can return to the live race at once.
let liveSessionInfo: SessionInfoRecord | null = null;
let livePositions: LivePositions | null = null;
let fullTelemetry: TelemetryDelta = {};

let isPlaybackEnabled = false;
let isHighlightPlayback = false;
let isPlaybackActive = false;
let playbackClock: PlaybackClock = LIVE_CLOCK;
let isPresentationRestored = false;
/** The live tower's own modes, while those of a replay are on screen. */
let liveModes: ReturnType<typeof captureModes> | null = null;

if (document.readyState === "loading") addEventListener("DOMContentLoaded", init, { once: true });
else init();

function init(): void {
  updateSeriesLogo(null);
  prepareWedges();
  void loadFlagStore().then((store) => {
    showFlagsFrom(store);
    redraw();
  });
  state.fullNames = parameters.get("names")?.toLowerCase() !== "codes";
  const gap = parameters.get("gap")?.toLowerCase();
  if (gap === "leader" || gap === "interval") state.gapMode = gap;
  addEventListener("keydown", onKey);
  // The cars of an ended battle return to the list with the next pass.
  addEventListener("tower:battle-exit-complete", redraw);
  document.fonts.addEventListener("loadingdone", redraw);
  feed = connectWS({ client: "tower", onEvent });
}

function onKey({ key }: KeyboardEvent): void {
  if (key.toLowerCase() === "n") state.fullNames = !state.fullNames;
  else if (key.toLowerCase() === "g") state.gapMode = state.gapMode === "leader" ? "interval" : "leader";
  else return;
  redraw();
}

function onEvent(...[kind, payload]: FeedEventArguments): void {
  switch (kind) {
    case "TowerPreviewState":
      state.replayPreview = payload.collapsed === true;
      renderHeaderText();
      redraw();
      break;
    case "PlaybackSessionInfo":
      if (isForTower(payload.targets)) {
        applySessionInfo(payload.sessionInfo);
        redraw();
      }
      break;
    case "SessionInfo":
      liveSessionInfo = payload;
      if (!isPlaybackActive) {
        applySessionInfo(payload);
        redraw();
      }
      break;
    case "SessionRestart":
    case "Disconnected":
      reset();
      break;
    case "PlaybackModeState":
      isPlaybackEnabled = Boolean(payload["standings"]);
      followPlayback();
      break;
    case "HighlightSnapshot":
      applyHighlight(payload);
      break;
    case "HighlightSnapshotEnd":
      isHighlightPlayback = false;
      followPlayback();
      break;
    case "LivePositions":
      receivePositions(payload);
      break;
    case "TowerMode":
      chooseMode(payload.mode);
      redraw();
      break;
    case "TowerConfig":
      applyConfig(payload);
      redraw();
      break;
    case "Telemetry":
      Object.assign(fullTelemetry, payload);
      if (!isPlaybackActive) applyLiveTelemetry();
      break;
  }
}

/** It may tell of the start before the positions do: the rows leave their grid together with the header. */
function applyLiveTelemetry(): void {
  const { preStart } = state;
  applyTelemetry(fullTelemetry);
  if (state.preStart !== preStart) redraw();
}

// ---- Live and replay ----

/** Graphics are named by region item there; without a list it is for everyone. */
function isForTower(targets: Record<string, boolean> | undefined): boolean {
  return !targets || targets["standings"] === true;
}

function applyHighlight(snapshot: HighlightSnapshot): void {
  if (!isForTower(snapshot._playbackTargets)) return;
  if (!snapshot._playbackTargets) isHighlightPlayback = true;
  followPlayback();
  playbackClock = snapshot._playbackClock ?? HELD_CLOCK;
  applyTelemetry(snapshot);
  redraw();
}

function receivePositions(payload: LivePositions): void {
  const targets = payload._playbackTargets;
  if (!targets && !isHighlightPlayback) {
    livePositions = payload;
    if (isPlaybackEnabled) return;
  }
  if (isForTower(targets)) applyLivePositions(payload);
}

function followPlayback(): void {
  const wasActive = isPlaybackActive;
  isPlaybackActive = isPlaybackEnabled || isHighlightPlayback;
  state.highlightPlayback = isHighlightPlayback;
  if (isPlaybackActive && !wasActive) liveModes = captureModes();
  if (!isPlaybackActive && wasActive) resumeTowerLive();
  renderHeaderText();
}

/** Nothing of the replay may stay: neither its modes nor a wedge that stands still on its clock. */
function resumeTowerLive(): void {
  isPresentationRestored = false;
  playbackClock = LIVE_CLOCK;
  if (liveModes) restoreModes(liveModes);
  liveModes = null;
  resetRenderState();
  resetBattle();
  if (liveSessionInfo) applySessionInfo(liveSessionInfo);
  if (Object.keys(fullTelemetry).length > 0) applyTelemetry(fullTelemetry);
  if (livePositions) applyLivePositions(livePositions);
  redraw();
}

function captureModes() {
  return {
    fields: {
      sessionNum: state.sessionNum,
      _prevLeaderLap: state._prevLeaderLap,
      ...modeFields(),
    },
    previousBestLap: [...previousBestLap],
    improvedAt: [...improvedAt],
  };
}

function restoreModes(modes: ReturnType<typeof captureModes>): void {
  Object.assign(state, modes.fields);
  refill(previousBestLap, modes.previousBestLap);
  refill(improvedAt, modes.improvedAt);
}

function refill<Value>(map: Map<number, Value>, entries: Iterable<[number, Value]>): void {
  map.clear();
  for (const [key, value] of entries) map.set(key, value);
}

function reset(): void {
  console.info("[tower] Session restart — clearing all data");
  isHighlightPlayback = false;
  isPlaybackActive = isPlaybackEnabled;
  state.highlightPlayback = false;
  state.replayPreview = false;
  shownPositions = [];
  state.rows = [];
  state._hasLivePositions = false;
  state.trackHazard = NO_HAZARD;
  state.sessionTime = 0;
  fullTelemetry = {};
  livePositions = null;
  previousBestLap.clear();
  improvedAt.clear();
  resetModes();
  liveModes = isPlaybackActive ? captureModes() : null;
  clearTimeout(flashTimer);
  resetAdapterState();
  resetRenderState();
  for (const row of rowElements.values()) row.remove();
  rowElements.clear();
  resetBattle();
  isPresentationRestored = false;
  playbackClock = LIVE_CLOCK;
  renderHeaderText();
  redraw();
}

// ---- Positions ----

function applyLivePositions(payload: LivePositions): void {
  const { positions, meta } = payload;
  if (!positions) return;
  if (meta) applyMeta(meta);
  // Nobody gains or loses a place from one session to the next.
  if (!state._hasLivePositions) resetRenderState();
  state._hasLivePositions = true;

  const stored = isPlaybackActive ? payload._presentation?.["tower"] : undefined;
  isPresentationRestored = restoreTowerPresentation(
    stored as TowerPresentation | undefined,
    positions,
    playbackClock,
  );
  if (!isPresentationRestored) {
    const now = Date.now();
    if (meta) startDueModes(meta, now);
    endExpiredMode(now);
    const isRaceDone =
      state.mode === "RACE" &&
      state.isCheckered &&
      allEligibleDriversFinished(positions, ({ carIdx }) => isRacingDriver(carIdx));
    if (isRaceDone) showUntimed("surname");
  }
  shownPositions = positions;
  redraw();
  if (!isPresentationRestored) updateBattle(positions, isPlaybackActive);
  renderHeaderText();
  if (!isPresentationRestored && state.mode !== "RACE") renderWhenFlashEnds();
  if (!isPlaybackActive && isGameTarget && meta) sendCheckpoint(meta);
}

function applyMeta(meta: PositionsMeta): void {
  if (meta.sessionNum != null) noteSession(meta.sessionNum);
  state.mode = meta.mode ?? state.mode;
  if (state.mode !== "RACE") state.sessionTimeFrozen = false;
  state.preStart = Boolean(meta.preStart);
  state.raceOver = Boolean(meta.raceOver);
  state.showGaps = Boolean(meta.showGaps);
  state.leaderLaps = meta.leaderLap || 0;
  if (meta.sessionTime != null) state.sessionTime = Math.max(0, Number(meta.sessionTime) || 0);
  if (meta.sessionLapsTotal > 0) state.sessionLapsTotal = meta.sessionLapsTotal;
  state.raceIsLapBased = Boolean(meta.raceIsLapBased);
  state.sessionState = meta.sessionState ?? state.sessionState;
  state.sessionLapsRemainEx = meta.sessionLapsRemainEx ?? state.sessionLapsRemainEx;
  applyTimeRemain(meta.sessionTimeRemain, meta.sessionTime, meta.sessionTimeTotal);
  applyFlagBits(meta.sessionFlags || 0);
  state.isCheckered = Boolean(meta.isCheckered || meta.raceOver);
  state.trackHazard = meta.trackHazard ?? {
    active: state.isYellow,
    explicitYellow: state.isYellow,
    hazards: [],
  };
  state.camCarIdx = meta.camCarIdx ?? state.camCarIdx;
}

function isRacingDriver(carIdx: number): boolean {
  const driver = driverByIdx.get(carIdx);
  return Boolean(driver?.name) && !driver!.isPaceCar && !driver!.isSpectator;
}

function rowBuildOptions(): RowBuildOptions {
  return {
    previousBestLap,
    improvedAt,
    pbFlashMs: PB_FLASH_MS,
    pbGreen: PB_GREEN,
    playbackPresentationActive: isPresentationRestored,
    maxDrivers: state.maxDrivers,
  };
}

/** Without another frame a personal best would stay green. */
function renderWhenFlashEnds(): void {
  const now = Date.now();
  const remaining = [...improvedAt.values()].map(({ ts }) => PB_FLASH_MS - (now - ts)).filter((ms) => ms > 0);
  clearTimeout(flashTimer);
  if (remaining.length > 0) flashTimer = setTimeout(redraw, Math.min(...remaining) + 50);
}

// ---- Settings ----

/** By the operator's hand. */
function chooseMode(mode: TowerMode): void {
  if (!TOWER_MODES.includes(mode)) return;
  state.towerModeQueue = [];
  state.towerModeManual = mode !== "normal";
  setBattleManual(mode === "battle");
  if (mode !== "battle") showUntimed(mode);
  // Chosen during a replay, it is meant for the live race too.
  if (liveModes) Object.assign(liveModes.fields, mode === "battle" ? { towerModeQueue: [] } : modeFields());
}

function modeFields() {
  const { towerMode, towerModeTs, towerModeQueue } = state;
  return { towerMode, towerModeTs, towerModeQueue };
}

function applyConfig(settings: TowerConfigMessage): void {
  applyBattleConfig(settings);
  const { tower } = els;
  if (tower && settings.visible != null) tower.style.visibility = settings.visible ? "" : "hidden";
  const opacity = isGameTarget ? settings.opacity : settings.obsOpacity;
  if (tower && opacity != null) tower.style.opacity = String(Number(opacity) / 100);

  if (settings.autoMode != null) state.towerAutoMode = Boolean(settings.autoMode);
  if (!state.towerAutoMode) state.towerModeQueue = [];
  state.towerTyreInterval = Number(settings.tyreInterval ?? state.towerTyreInterval);
  state.towerPitInterval = Number(settings.pitInterval ?? state.towerPitInterval);
  state.towerNameInterval = Number(settings.nameInterval ?? state.towerNameInterval);
  state.towerBestLapInterval = Number(settings.bestLapInterval ?? state.towerBestLapInterval);
  state.towerLastLapInterval = Number(settings.lastLapInterval ?? state.towerLastLapInterval);
  if (settings.duration != null) state.towerModeDuration = (Number(settings.duration) || 10) * 1000;

  state.gapMode = (settings.gapMode ?? state.gapMode) as GapMode;
  state.gapCycleUnit = settings.gapCycleUnit ?? state.gapCycleUnit;
  if (settings.gapCycleValue != null) state.gapCycleValue = Math.max(1, Number(settings.gapCycleValue) || 1);
  state.towerUseFirstName = Boolean(settings.useFirstName ?? state.towerUseFirstName);
  state.towerCollapsed = Boolean(settings.collapsed ?? state.towerCollapsed);
  state.showSpectators = Boolean(settings.showSpectators ?? state.showSpectators);
  if (settings.maxDrivers != null) {
    state.maxDrivers = Math.min(64, Math.max(1, Math.round(Number(settings.maxDrivers)) || 24));
  }
  if (settings.mode != null) {
    chooseMode(settings.mode);
    if (settings.mode === "battle") showUntimed("normal");
  }
}

// ---- Drawing ----

/** Rows say what the mode and the settings of the moment ask for, so they are built anew whenever one changes. */
function redraw(): void {
  // A new session's flags say nothing about the old one's positions: until its own come, the rows stand as they were.
  if (state._hasLivePositions) state.rows = buildTowerRows(shownPositions, rowBuildOptions());
  requestRender(render);
}

function render(): void {
  els.tower?.classList.toggle("collapsed", state.towerCollapsed || state.replayPreview);
  els.tower?.classList.toggle("playback--paused", isPlaybackActive && playbackClock.paused);
  const inBattle = selectedBattleCars();
  const rows = state.rows
    .filter(({ carIdx }) => !inBattle.has(carIdx))
    .map((row) => ({ ...row, useFullName: wantsFullName(row) }));
  flipReorder({
    domByCarIdx: rowElements,
    rows,
    createRow: createRowDOM,
    updateRow: (element, row) => updateRowDOM(element, row, (carIdx) => displayName(carIdx, row.useFullName)),
    prepareInlinePanel: prepareBattle,
    renderInlinePanel: renderBattle,
    playbackClock: isPlaybackActive ? playbackClock : null,
  });
  styleGaps(
    rows.map((entry) => ({ row: rowElements.get(entry.carIdx)!, entry })),
    {
      fixedColumn:
        state.towerMode === "tyreAge" ||
        state.towerMode === "pitStops" ||
        (state.mode === "RACE" && state.preStart),
    },
  );
}

/** Whoever has finished is called by his full name. */
function wantsFullName(row: TowerRow): boolean {
  return state.towerMode === "surname" || (state.towerMode === "normal" && row.isFinished);
}

function displayName(carIdx: number, useFullName: boolean): string {
  const driver = driverByIdx.get(carIdx);
  if (!driver) return "DRV";
  const isCode = state.towerMode === "tyreAge" || state.towerMode === "pitStops";
  if (isCode || !(useFullName || state.fullNames)) {
    return state.towerUseFirstName ? driver.code3First : driver.code3;
  }
  return state.towerUseFirstName ? driver.firstName : driver.surname.toLocaleUpperCase();
}

// ---- What replays need ----

/** Two frames later, so that the moves and wedges of this message have begun. */
function sendCheckpoint({ sessionNum, sessionTime }: PositionsMeta): void {
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      const checkpoint: TimelinePresentation = {
        overlay: "tower",
        sessionNum: Number(sessionNum),
        sessionTime: Number(sessionTime),
        state: captureTowerPresentation(),
      };
      feed?.send("TimelinePresentation", checkpoint);
    }),
  );
}

function captureTowerPresentation(now = Date.now()): TowerPresentation {
  return {
    towerMode: state.towerMode,
    towerModeElapsedMs: state.towerModeTs > 0 ? Math.max(0, now - state.towerModeTs) : 0,
    towerModeQueue: [...state.towerModeQueue],
    prevLeaderLap: state._prevLeaderLap,
    previousBestLap: [...previousBestLap],
    improved: [...improvedAt]
      .map(([carIdx, { ts, lapTime }]): [number, number, number] => [
        carIdx,
        lapTime,
        PB_FLASH_MS - (now - ts),
      ])
      .filter(([, , remainingMs]) => remainingMs > 0),
    battle: captureBattlePresentation(now),
    arrows: captureArrowPresentation(now),
    rowMotion: captureRowMotion(),
  };
}

function restoreTowerPresentation(
  stored: TowerPresentation | null | undefined,
  positions: LivePositions["positions"],
  clock: PlaybackClock,
): boolean {
  if (!stored) return false;
  const now = Date.now();
  state.towerMode = stored.towerMode ?? "normal";
  state.towerModeTs = stored.towerModeElapsedMs > 0 ? now - stored.towerModeElapsedMs : 0;
  state.towerModeQueue = Array.isArray(stored.towerModeQueue) ? [...stored.towerModeQueue] : [];
  state._prevLeaderLap = Number.isFinite(stored.prevLeaderLap) ? stored.prevLeaderLap : -1;
  refill(previousBestLap, stored.previousBestLap ?? []);
  refill(
    improvedAt,
    (stored.improved ?? []).map(([carIdx, lapTime, remainingMs]) => [
      carIdx,
      { lapTime, ts: now - (PB_FLASH_MS - Math.max(0, remainingMs || 0)) },
    ]),
  );
  restoreArrowPresentation(stored.arrows, clock, now);
  restoreRowMotion(stored.rowMotion, clock);
  restoreBattlePresentation(stored.battle, positions, clock);
  return true;
}
