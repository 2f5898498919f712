// The tower's page. It lives on the running order: with each one, and whenever a setting or a mode changes, it works out
// what is to be shown, and draws it with the next animation frame.

import { TOWER_STORED_NAMES } from "../../../contract/configuration";
import { TOWER_MODES, type TowerConfigMessage, type TowerMode } from "../../../contract/feed";
import { dim, isOverGame, openGraphic } from "../common/graphic-page";
import { changedSettings } from "../common/graphic-settings";
import type { Beginning, Race } from "../common/race-source";
import { cut, surnameForms } from "../common/text-fit";
import { loadFlagStore } from "../driver-flag";
import { applySession, applySessionInfo, resetAdapterState } from "./adapters";
import {
  applyBattleConfig,
  prepareBattle,
  renderBattle,
  resetBattle,
  selectedBattleCars,
  setBattleManual,
  updateBattle,
} from "./battle";
import { HEADER_PX } from "./battle-panel";
import { createRowDOM, showFlagsFrom, updateRowDOM } from "./dom";
import { allEligibleDriversFinished } from "./finish-mode-logic";
import { fitsAlone, isComfortable, isNameCut, styleGaps } from "./gap-fit";
import { renderHeaderText, updateSeriesLogo } from "./header";
import { chooseMode, endExpiredMode, modeRemainingMs, resetModes, showUntimed, startDueModes } from "./modes";
import { captureTowerPresentation, restoreTowerPresentation } from "./presentation";
import { flipReorder, prepareArrows, requestRender, resetRenderState } from "./render";
import { buildTowerRows, currentGapMode, PB_FLASH_MS, type PositionEntry } from "./rows";
import {
  driverByIdx,
  els,
  improvedAt,
  isStatMode,
  previousBestLap,
  settings,
  state,
  type TowerRow,
} from "./state";

/** As the style sheet draws it without a second line in the header. */
const ROW_PX = 39.333;

const rowElements = new Map<number, HTMLElement>();
/** The race on screen has shown an order. */
let hasBegun = false;
/** The replayed moment says itself which mode and which battle it shows. */
let isRestored = false;
let hasSettings = false;
let nextChange: ReturnType<typeof setTimeout> | undefined;

const parameters = new URLSearchParams(location.search);
state.fullNames = parameters.get("names")?.toLowerCase() !== "codes";
const gap = parameters.get("gap")?.toLowerCase();
if (gap === "leader" || gap === "interval") state.ownGapMode = gap;

updateSeriesLogo(null);
prepareArrows();
void loadFlagStore().then((store) => {
  showFlagsFrom(store);
  requestRender(render);
});
addEventListener("keydown", onKey);
addEventListener("resize", () => update());
// The cars of an ended battle return to the list with the next pass.
addEventListener("tower:battle-exit-complete", () => requestRender(render));
document.fonts.addEventListener("loadingdone", () => requestRender(render));

const page = openGraphic("tower", {
  race: { begin: beginRace, sessionInfo: takeSessionInfo, positions: takePositions },
  // The operator's choice ends with the session, whatever is on screen then.
  liveRace: { begin: () => takeMode("normal") },
  hears: {
    TowerConfig: applySettings,
    TowerMode: ({ mode }) => takeMode(mode),
    RegionConfig({ regions }) {
      els.tower!.dataset["align"] = regions.left.alignY;
    },
    TowerPreviewState({ collapsed }) {
      state.replayPreview = collapsed;
      update();
    },
  },
});

function onKey({ key }: KeyboardEvent): void {
  if (key.toLowerCase() === "n") state.fullNames = !state.fullNames;
  else if (key.toLowerCase() === "g") {
    const shown = state.ownGapMode ?? settings.towerGapMode;
    state.ownGapMode = shown === "leader" ? "interval" : "leader";
  } else return;
  update();
}

function takeMode(mode: TowerMode): void {
  if (!TOWER_MODES.includes(mode)) return;
  chooseMode(mode);
  setBattleManual(mode === "battle");
  update();
}

function applySettings(message: TowerConfigMessage): void {
  const stored = Object.entries(TOWER_STORED_NAMES).map(([name, storedName]) => [
    storedName,
    message[name as keyof typeof TOWER_STORED_NAMES],
  ]);
  const gapModeBefore = settings.towerGapMode;
  Object.assign(settings, changedSettings("standings", settings, Object.fromEntries(stored)));
  // The last word counts: the address has it until somebody chooses another mode in the panel.
  if (hasSettings && settings.towerGapMode !== gapModeBefore) state.ownGapMode = null;
  hasSettings = true;
  if (!settings.towerAutoMode) state.towerModeQueue = [];
  applyBattleConfig(settings);
  if (message.visible !== undefined) els.tower!.style.visibility = message.visible ? "" : "hidden";
  dim(els.tower!, message);
  if (message.mode) takeMode(message.mode);
  update();
}

// ---- The race

function beginRace(_: Race, why: Beginning): void {
  hasBegun = false;
  isRestored = false;
  state.highlightPlayback = false;
  state.isReplayed = false;
  previousBestLap.clear();
  improvedAt.clear();
  resetAdapterState();
  resetModes();
  if (why !== "restart") return;
  console.info("[tower] Session restart — clearing all data");
  state.replayPreview = false;
  state.rows = [];
  update();
}

function takeSessionInfo({ sessionInfo }: Race): void {
  applySessionInfo(sessionInfo);
  update();
}

function takePositions(race: Race): void {
  const { positions, meta } = race.positions!;
  if (meta) applySession(meta);
  // A highlight clip plays to every graphic, and so its frames name none.
  state.isReplayed = !race.isLive;
  state.highlightPlayback = !race.isLive && !race.frame._playbackTargets;
  // Nobody gains or loses a place from one race to another, or where a replay is moved.
  if (!hasBegun || race.hasJumped) {
    resetRenderState();
    resetBattle();
  }
  hasBegun = true;
  isRestored = !race.isLive && race.stored !== undefined;
  if (isRestored) restoreTowerPresentation(race.stored as object, positions, race.clock);
  update();
  // Two frames later the moves and arrows of this order have begun.
  if (race.isLive && isOverGame) {
    requestAnimationFrame(() => requestAnimationFrame(() => page.noteState(captureTowerPresentation())));
  }
}

// ---- What is to be shown

function update(): void {
  const order = page.race.positions?.positions;
  // Until a new session has its order, the tower stands as it was.
  if (order) {
    if (!isRestored) followRace(order);
    state.rows = buildTowerRows(order, {
      previousBestLap,
      improvedAt,
      playbackPresentationActive: isRestored,
      maxDrivers: Math.min(settings.towerMaxDrivers, rowsInPicture()),
    });
    renderHeaderText();
  }
  requestRender(render);
  scheduleNextChange();
}

/** Modes that are due or over, and the battle. A replayed moment brings its own. */
function followRace(order: readonly PositionEntry[]): void {
  const now = performance.now();
  startDueModes(now, areNamesWhole);
  endExpiredMode(now);
  if (state.mode === "RACE" && state.isCheckered && allEligibleDriversFinished(order, isRacingDriver)) {
    showUntimed("surname");
  }
  updateBattle(order, !page.race.isLive);
}

/** Orders may stop coming: while somebody looks at the simulator's replay, for example. */
function scheduleNextChange(): void {
  clearTimeout(nextChange);
  if (isRestored) return;
  const now = performance.now();
  const flashesMs = [...improvedAt.values()].map(({ ts }) => ts + PB_FLASH_MS - now).filter((ms) => ms > 0);
  const nextMs = Math.min(modeRemainingMs(now), ...flashesMs);
  if (Number.isFinite(nextMs)) nextChange = setTimeout(update, nextMs);
}

/** The page is as high as the picture allows, and no less than 1080 lines. */
function rowsInPicture(): number {
  return Math.floor((Math.max(1080, innerHeight) - HEADER_PX) / ROW_PX);
}

function isRacingDriver({ carIdx }: { carIdx: number }): boolean {
  const driver = driverByIdx.get(carIdx);
  return Boolean(driver?.name) && !driver!.isPaceCar && !driver!.isSpectator;
}

// ---- Drawing

function render(): void {
  const { clock } = page.race;
  // The clips of a reel say themselves how much of it they want.
  const isCollapsed = state.replayPreview || (settings.towerCollapsed && !state.highlightPlayback);
  els.tower!.classList.toggle("collapsed", isCollapsed);
  els.tower!.classList.toggle("playback--paused", clock?.paused === true);
  const inBattle = selectedBattleCars();
  const rows = state.rows
    .filter(({ carIdx }) => !inBattle.has(carIdx))
    .map((row) => ({ ...row, useFullName: wantsFullName(row) }));
  flipReorder({
    domByCarIdx: rowElements,
    rows,
    createRow: createRowDOM,
    updateRow: (element, row) => updateRowDOM(element, row, (carIdx) => displayName(carIdx, row.useFullName)),
    lookOf: columnsOf,
    prepareInlinePanel: prepareBattle,
    renderInlinePanel: renderBattle,
    playbackClock: clock,
  });
  const drawnRows = rows.map((entry) => ({ row: rowElements.get(entry.carIdx)!, entry }));
  const showsStartingTyres = state.mode === "RACE" && state.preStart;
  styleGaps(drawnRows, { fixedColumn: isStatMode() || showsStartingTyres });
}

/** Differs whenever a row's columns show another kind of thing. */
function columnsOf({ useFullName }: TowerRow): string {
  const { towerMode, preStart } = state;
  return [towerMode, currentGapMode(), preStart, showsCode(useFullName), settings.towerUseFirstName].join();
}

/** Whoever has finished is called by his full name. */
function wantsFullName(row: TowerRow): boolean {
  return state.towerMode === "surname" || (state.towerMode === "normal" && row.isFinished);
}

function showsCode(useFullName: boolean): boolean {
  return isStatMode() || !(useFullName || state.fullNames);
}

function displayName(carIdx: number, useFullName: boolean): string {
  const driver = driverByIdx.get(carIdx);
  if (driver && showsCode(useFullName)) {
    return settings.towerUseFirstName ? driver.code3First : driver.code3;
  }
  return state.towerMode === "surname" ? shortened(carIdx, fitsAlone, fitsAlone) : nameBesideGap(carIdx);
}

function nameBesideGap(carIdx: number): string {
  return shortened(carIdx, isComfortable, (name) => !isNameCut(name));
}

/** Half of a double surname says more than all of it in letters that nobody can read. The other forms may be cut. */
function shortened(
  carIdx: number,
  isReadable: (name: string) => boolean,
  hasRoom: (name: string) => boolean,
): string {
  const name = fullName(carIdx);
  if (isReadable(name)) return name;
  const others = [...driverByIdx.keys()].filter((other) => other !== carIdx).map(fullName);
  const isOwn = (form: string) => others.every((other) => !surnameForms(other).includes(form));
  const forms = surnameForms(name).filter(isOwn);
  const shortest = forms.at(-1) ?? name;
  return forms.find(isReadable) ?? (hasRoom(shortest) ? shortest : cut(shortest, hasRoom));
}

function fullName(carIdx: number): string {
  const driver = driverByIdx.get(carIdx);
  if (!driver) return "DRV";
  return settings.towerUseFirstName ? driver.firstName : driver.shortName.toUpperCase();
}

function areNamesWhole(): boolean {
  return state.fullNames && state.rows.every(({ carIdx }) => nameBesideGap(carIdx) === fullName(carIdx));
}
