// Turns a positions frame into the rows that the tower draws: who gets one, in which order, and what its columns say.

import { COLOURS } from "../common/look";
import type { PositionEntry } from "../common/places";
import { hidesSpectator } from "../spectator-filter";
import { columnShown } from "./column";
import { gapCellOf, type LapFlashes, lapTime } from "./gap-cell";
import { tyreLetterFrom } from "./helpers";
import { driverByIdx, settings, state, type TowerRow } from "./state";
import { isNumericGapText } from "./width-logic";

export const PB_FLASH_MS = 5000;
export const PB_GREEN = COLOURS.better;

const USUAL_ROWS = 24;
/** As many cars as a session has places for. */
const MOST_ROWS = 64;

export interface RowBuildOptions extends Partial<LapFlashes> {
  maxDrivers?: number;
}

/** Notes in the state, too, whether anybody's tyres are known: heading and columns go by that. */
export function buildTowerRows(
  positions: readonly PositionEntry[],
  options: RowBuildOptions = {},
): TowerRow[] {
  const isRace = state.mode === "RACE";
  const isFinishPhase = state.isCheckered || state.raceOver;
  const entries = positions.map(withPosition).sort((one, other) => one.pos - other.pos);
  const fastestCar = isRace && state.showGaps && !state.raceOver ? fastestCarIdx(positions) : -1;
  const limit = rowLimit(options);
  state.hasTyres = positions.length === 0 || positions.some(({ tyre }) => tyreLetterFrom(tyre));
  const column = columnShown();
  const hideTyre = column === "surname" || column === "pitStops";
  const flashes = { pbFlashMs: PB_FLASH_MS, pbGreen: PB_GREEN, now: performance.now(), ...options };

  const rows: TowerRow[] = [];
  let ahead: PositionEntry | null = null;
  for (const entry of entries) {
    if (rows.length === limit) break;
    if (!hasRow(entry)) continue;
    const isRunning = !entry.isFinished && !isFinishPhase;
    const cell = gapCellOf({ entry, ahead, lapsToAhead: adjacentLapGap(ahead, entry), isRunning }, flashes);
    rows.push({
      pos: rows.length + 1,
      posText: String(rows.length + 1),
      carIdx: entry.carIdx,
      gap: cell.gap,
      tyreLetter: tyreLetterFrom(entry.tyre),
      hideTyre,
      nameMuted: isRunning && entry.pitStatus === "out",
      useFullName: cell.useFullName ?? false,
      gapColor: cell.gapColor ?? null,
      gapCenter: cell.gapCenter ?? false,
      gapIsOut: cell.gapIsOut ?? false,
      gapIsNumeric: isNumericGapText(cell.gap),
      showPit: isRunning && entry.pitStatus === "pit",
      penaltyFlag: entry.penaltyFlag ?? null,
      isFastest: entry.carIdx === fastestCar,
      isFinished: isFinishPhase && entry.isFinished === true,
      isCamTarget: entry.carIdx === state.camCarIdx,
    });
    ahead = entry;
  }
  state.hideTyreColumn = hideTyre || column === "startingTyres";
  return rows;
}

function rowLimit({ maxDrivers = USUAL_ROWS }: RowBuildOptions): number {
  return Math.min(MOST_ROWS, Math.max(1, Math.round(maxDrivers) || USUAL_ROWS));
}

function hasRow({ carIdx }: PositionEntry): boolean {
  const driver = driverByIdx.get(carIdx);
  if (!driver?.name || driver.isPaceCar) return false;
  return !hidesSpectator(driver, settings.towerShowSpectators);
}

/** Whole laps between a car and the one ahead of it. */
export function adjacentLapGap(
  ahead: PositionEntry | null | undefined,
  car: PositionEntry | null | undefined,
): number {
  const laps = Number(ahead?.raceDistance) - Number(car?.raceDistance);
  // Two cars exactly a lap apart differ by a hair less in binary fractions.
  return Number.isFinite(laps) ? Math.max(0, Math.floor(laps + 0.000001)) : 0;
}

function withPosition(entry: PositionEntry, index: number): PositionEntry & { pos: number } {
  const pos = Number(entry.pos ?? Number(entry.position) + 1);
  return { ...entry, pos: Number.isFinite(pos) && pos > 0 ? pos : index + 1 };
}

function fastestCarIdx(positions: readonly PositionEntry[]): number {
  let fastest: PositionEntry | null = null;
  for (const entry of positions) {
    const best = lapTime(entry.bestLapTime);
    if (best && (!fastest || best < lapTime(fastest.bestLapTime))) fastest = entry;
  }
  return fastest?.carIdx ?? -1;
}
