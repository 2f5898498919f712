// What the tower shows. With each running order, and whenever a setting or a mode changes, its rows are worked out anew, and drawn
// with the next animation frame.

import type { PositionEntry } from "../common/places";
import { ensureFlagsLoaded } from "../driver-flag";
import type { Race } from "../page/race-source";
import { prepareBattle, renderBattle, selectedBattleCars, updateBattle } from "./battle";
import { columnShown, isStatColumn } from "./column";
import { createRowDOM, showFlagsFrom, updateRowDOM } from "./dom";
import { allEligibleDriversFinished } from "./finish-mode-logic";
import { styleGaps } from "./gap-fit";
import { HAZARD_PX, HEADER_PX, INFO_LINE_PX, renderHeaderText, updateSeriesLogo } from "./header";
import { endExpiredMode, modeRemainingMs, showAfterRace, startDueModes } from "./modes";
import { prepareArrows } from "./position-arrows";
import { flipReorder, forgetMotion, requestRender } from "./render";
import { buildTowerRows, PB_FLASH_MS } from "./rows";
import {
  driverByIdx,
  els,
  improvedAt,
  previousBestLap,
  settings,
  state,
  type TowerRow,
  wholeName,
} from "./state";

/** As the style sheet draws it without a second line in the header, and with all that can stand there. */
const ROW_PX = 39.333;
const LEAST_ROW_PX = 33.833;

const rowElements = new Map<number, HTMLElement>();
let race: Race | undefined;
/** The replayed moment says itself which mode and which battle it shows. */
let isRestored = false;
let shownClasses = "";
let nextChange: ReturnType<typeof setTimeout> | undefined;

updateSeriesLogo(null);
prepareArrows();
void ensureFlagsLoaded().then((store) => {
  showFlagsFrom(store);
  requestRender(render);
});
addEventListener("resize", update);
// The cars of an ended battle return to the list with the next pass.
addEventListener("tower:battle-exit-complete", () => requestRender(render));
document.fonts.addEventListener("loadingdone", () => requestRender(render));

export function showRace(next: Race, hasOwnState = false): void {
  race = next;
  isRestored = hasOwnState;
}

export function update(): void {
  const order = race?.positions?.positions;
  // Until a new session has its order, the tower stands as it was.
  if (order) {
    forgetPlacesOfOtherClasses(order);
    if (!isRestored) followOrder(order);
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

/** Who is limited to his class by now has not won the places of the others. */
function forgetPlacesOfOtherClasses(order: readonly PositionEntry[]): void {
  const classes = [...new Set(order.map(({ carClassId }) => carClassId))].sort().join();
  if (classes !== shownClasses) forgetMotion();
  shownClasses = classes;
}

/** Modes that are due or over, and the battle. A replayed moment brings its own. */
function followOrder(order: readonly PositionEntry[]): void {
  const now = performance.now();
  startDueModes(now);
  endExpiredMode(now);
  if (state.mode === "RACE" && state.isCheckered && allEligibleDriversFinished(order, isRacingDriver)) {
    showAfterRace();
  }
  updateBattle(order);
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

/** The page is as high as the picture allows. They stay, whatever the tower has to say above them meanwhile. */
function rowsInPicture(): number {
  const room = innerHeight - HEADER_PX;
  return Math.floor(Math.min(room / ROW_PX, (room - INFO_LINE_PX - HAZARD_PX) / LEAST_ROW_PX));
}

function isRacingDriver({ carIdx }: { carIdx: number }): boolean {
  const driver = driverByIdx.get(carIdx);
  return Boolean(driver?.name) && !driver!.isPaceCar && !driver!.isSpectator;
}

// ---- Drawing

function render(): void {
  const clock = race?.clock ?? null;
  // The clips of a reel say themselves how much of the tower they want.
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
    updateRow: (element, row) => updateRowDOM(element, row, () => displayName(row.carIdx, row.useFullName)),
    prepareInlinePanel: prepareBattle,
    renderInlinePanel: renderBattle,
    playbackClock: clock,
  });
  const drawnRows = rows.map((entry) => ({ row: rowElements.get(entry.carIdx)!, entry }));
  styleGaps(drawnRows, { fixedColumn: isStatColumn() || columnShown() === "startingTyres" });
}

/** Whoever has finished is called by his full name. */
function wantsFullName(row: TowerRow): boolean {
  const column = columnShown();
  return column === "surname" || (column === "normal" && row.isFinished);
}

function displayName(carIdx: number, useFullName: boolean): string {
  const driver = driverByIdx.get(carIdx);
  const isWhole = !isStatColumn() && (useFullName || state.fullNames);
  if (!driver || isWhole) return wholeName(driver);
  return settings.towerUseFirstName ? driver.code3First : driver.code3;
}
