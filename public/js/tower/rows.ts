// Turns a positions frame into the rows that the tower draws: who gets one, in which order, and what its columns say.
import type { Position } from "../../../contract/positions";
import { COLOURS } from "../common/look";
import { hasPlace } from "../common/places";
import { hidesSpectator } from "../spectator-filter";
import { resolveTowerGapMode } from "./gap-mode-logic";
import {
  fmtGapOther,
  fmtGapRace,
  fmtLapTimeSeconds,
  isTime,
  tyreColorFromLetter,
  tyreLetterFrom,
  tyreNameFromLetter,
} from "./helpers";
import { driverByIdx, settings, state, type TowerDisplayMode, type TowerRow } from "./state";
import { isNumericGapText } from "./width-logic";

export const PB_FLASH_MS = 5000;
export const PB_GREEN = COLOURS.better;

/** A frame's entry as it may arrive: what is missing is unknown. */
export type PositionEntry = Partial<Position> & {
  carIdx: number;
  /** From 0; read only when `pos` is missing. */
  position?: number;
};

export interface RowBuildOptions {
  /** Best lap by car, kept by the caller from frame to frame. */
  previousBestLap?: Map<number, number>;
  /** New personal bests by car, which flash for a while. */
  improvedAt?: Map<number, { ts: number; lapTime: number }>;
  pbFlashMs?: number;
  pbGreen?: string;
  /** A replay restored the flashes and ends them itself. */
  playbackPresentationActive?: boolean;
  maxDrivers?: number;
  now?: number;
}

type GapCell = Pick<TowerRow, "gap"> &
  Partial<Pick<TowerRow, "gapColor" | "gapCenter" | "gapIsOut" | "useFullName">>;

const GAP_LABELS = Object.freeze({ leader: "Leader", interval: "Interval" });
const KEEP_GAP_ON_OUT_LAP: readonly TowerDisplayMode[] = [
  "pitStops",
  "tyreAge",
  "surname",
  "bestLap",
  "lastLap",
];

export function buildTowerRows(
  positions: readonly PositionEntry[],
  options: RowBuildOptions = {},
): TowerRow[] {
  const isRace = state.mode === "RACE";
  const isFinishPhase = state.isCheckered || state.raceOver;
  const entries = positions.map(withPosition).sort((one, other) => one.pos - other.pos);
  const fastestCar = isRace && state.showGaps && !state.raceOver ? fastestCarIdx(positions) : -1;
  const limit = rowLimit(options);
  const hideTyre = state.towerMode === "surname" || state.towerMode === "pitStops";
  const gapCell = isRace ? raceGapCell : timedGapCell;

  const rows: TowerRow[] = [];
  let ahead: PositionEntry | null = null;
  for (const entry of entries) {
    if (rows.length === limit) break;
    if (!hasRow(entry)) continue;
    const isRunning = !entry.isFinished && !isFinishPhase;
    const cell = { ...gapCell(entry, ahead, options), ...gapOverride(entry, isRunning) };
    rows.push({
      pos: rows.length + 1,
      posText: String(rows.length + 1),
      carIdx: entry.carIdx,
      gap: cell.gap,
      tyreLetter: tyreLetterFrom(entry.tyre),
      hideTyre,
      nameMuted: isOutOfSession(entry),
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
      hasNoPlace: !hasPlace(entry, state.mode),
    });
    ahead = entry;
  }
  state.hideTyreColumn = hideTyre || (isRace && state.preStart);
  return rows;
}

function rowLimit({ maxDrivers = 24 }: RowBuildOptions): number {
  return Math.min(64, Math.max(1, Math.round(Number(maxDrivers)) || 24));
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

/** Outside a race most drivers sit in their garages, and their times count on. */
function isOutOfSession({ pitStatus, isFinished, bestLapTime }: PositionEntry): boolean {
  return pitStatus === "out" && !isFinished && (state.mode === "RACE" || !lapTime(bestLapTime));
}

function fastestCarIdx(positions: readonly PositionEntry[]): number {
  let fastest: PositionEntry | null = null;
  for (const entry of positions) {
    const best = lapTime(entry.bestLapTime);
    if (best && (!fastest || best < lapTime(fastest.bestLapTime))) fastest = entry;
  }
  return fastest?.carIdx ?? -1;
}

function raceGapCell(entry: PositionEntry, ahead: PositionEntry | null): GapCell {
  if (state.preStart) {
    const letter = tyreLetterFrom(entry.tyre);
    return {
      gap: tyreNameFromLetter(letter),
      gapColor: tyreColorFromLetter(letter) || null,
      gapCenter: true,
    };
  }
  const lapCell = chosenLapCell(entry);
  if (lapCell) return lapCell;
  if (state.towerMode === "surname") return { gap: "", useFullName: true };
  if (!state.showGaps) return { gap: "" };
  const count = countCell(entry);
  if (count) return count;

  const gapMode = currentGapMode();
  if (!ahead) return { gap: GAP_LABELS[gapMode], gapCenter: true };
  const laps =
    gapMode === "leader" ? Math.floor(Number(entry.lapsBehind) || 0) : adjacentLapGap(ahead, entry);
  if (laps > 0) return { gap: laps === 1 ? "+1 LAP" : `+${laps} LAPS` };
  return { gap: fmtGapRace(gapMode === "leader" ? entry.gapToLeader : intervalBetween(ahead, entry)) };
}

/** Practice and qualifying: best laps, and how far they are apart. */
function timedGapCell(entry: PositionEntry, ahead: PositionEntry | null, options: RowBuildOptions): GapCell {
  const lapCell = chosenLapCell(entry);
  if (lapCell) return lapCell;
  const improvedLap = notePersonalBest(entry, options);
  const count = countCell(entry);
  if (count) return count;
  if (state.towerMode === "surname") return { gap: "", useFullName: true };

  const best = lapTime(entry.bestLapTime);
  if (!best) return { gap: "No Time" };
  if (improvedLap) return { gap: fmtLapTimeSeconds(improvedLap), gapColor: options.pbGreen ?? PB_GREEN };
  const behind = ahead ? fmtGapOther(entry.gapToLeader) : "";
  return { gap: behind || fmtLapTimeSeconds(best) };
}

function chosenLapCell(entry: PositionEntry): GapCell | null {
  if (state.towerMode !== "bestLap" && state.towerMode !== "lastLap") return null;
  const lap = state.towerMode === "bestLap" ? entry.bestLapTime : entry.lastLapTime;
  return { gap: fmtLapTimeSeconds(lap) || "No Time" };
}

function countCell(entry: PositionEntry): GapCell | null {
  if (state.towerMode === "tyreAge") return { gap: wholeText(entry.tyreAge) };
  if (state.towerMode === "pitStops") return { gap: wholeText(entry.pitStops) };
  return null;
}

/** What a car that has gone or is on its out lap says instead of its gap. */
function gapOverride(entry: PositionEntry, isRunning: boolean): GapCell | null {
  // It may have been towed, or its driver may come back. Until that is known, viewers see at least why it loses places.
  if (entry.pitStatus === "gone" && state.towerMode === "normal") return { gap: "Gone", gapIsOut: true };
  if (isOutOfSession(entry)) {
    if (state.mode !== "RACE" || state.towerMode === "surname") return null;
    return { gap: "Out", gapColor: null, gapCenter: state.preStart, gapIsOut: true };
  }
  const isOutLap = isRunning && (entry.isOutLap === true || entry.pitStatus === "outlap");
  if (!isOutLap || KEEP_GAP_ON_OUT_LAP.includes(state.towerMode)) return null;
  return { gap: "OUT LAP", gapCenter: false };
}

/** The car's improved lap while it flashes, else null. */
function notePersonalBest(entry: PositionEntry, options: RowBuildOptions): number | null {
  const { previousBestLap, improvedAt, pbFlashMs = PB_FLASH_MS, now = performance.now() } = options;
  const best = lapTime(entry.bestLapTime);
  if (best) {
    const previous = previousBestLap?.get(entry.carIdx) ?? 0;
    if (previous > 0 && previous - best > 0.0005) improvedAt?.set(entry.carIdx, { ts: now, lapTime: best });
    previousBestLap?.set(entry.carIdx, best);
  }
  const improved = improvedAt?.get(entry.carIdx);
  if (!improved) return null;
  return options.playbackPresentationActive || now - improved.ts < pbFlashMs ? improved.lapTime : null;
}

function intervalBetween(ahead: PositionEntry, entry: PositionEntry): number | undefined {
  if (isTime(entry.interval)) return entry.interval;
  if (!isTime(entry.gapToLeader) || !isTime(ahead.gapToLeader)) return undefined;
  return Math.max(0, entry.gapToLeader - ahead.gapToLeader);
}

export function currentGapMode() {
  return resolveTowerGapMode({
    mode: state.ownGapMode ?? settings.towerGapMode,
    sessionMode: state.mode,
    cycleUnit: settings.towerGapCycleUnit,
    cycleValue: settings.towerGapCycleValue,
    leaderLap: state.leaderLaps,
    sessionTime: state.sessionTime,
  });
}

/** 0 for "no time". */
function lapTime(seconds: unknown): number {
  return isTime(seconds) && seconds > 0 ? seconds : 0;
}

function wholeText(count: unknown): string {
  // The host was not there to count.
  if (count === undefined) return "";
  return String(Math.trunc(Number(count)) || 0);
}
