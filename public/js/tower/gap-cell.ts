// What the gap column says in each row: a gap, a lap time, a count, or why there is none. `helpers.ts` writes the times.

import type { PositionEntry } from "../common/places";
import { columnShown, isStatColumn, type TowerColumn } from "./column";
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
import { settings, state, type TowerRow } from "./state";

interface RowPlace {
  entry: PositionEntry;
  /** In the row above. */
  ahead: PositionEntry | null;
  lapsToAhead: number;
  /** It has not finished, and neither has the race. */
  isRunning: boolean;
}

/** New personal bests flash for a while. */
export interface LapFlashes {
  /** Best lap by car, kept by the caller from frame to frame. */
  previousBestLap?: Map<number, number>;
  /** New personal bests by car. */
  improvedAt?: Map<number, { ts: number; lapTime: number }>;
  pbFlashMs: number;
  pbGreen: string;
  /** A replay restored the flashes and ends them itself. */
  playbackPresentationActive?: boolean;
  now: number;
}

type GapCell = Pick<TowerRow, "gap"> &
  Partial<Pick<TowerRow, "gapColor" | "gapCenter" | "gapIsOut" | "useFullName">>;

const GAP_LABELS = Object.freeze({ leader: "Leader", interval: "Interval" });
/** Half a thousandth: lap times are told apart by whole ones. */
const SAME_LAP_S = 0.0005;
const KEEP_GAP_ON_OUT_LAP: readonly TowerColumn[] = ["pitStops", "tyreAge", "surname", "bestLap", "lastLap"];

export function gapCellOf(place: RowPlace, flashes: LapFlashes): GapCell {
  const cell = state.mode === "RACE" ? raceGapCell(place) : timedGapCell(place, flashes);
  return { ...cell, ...gapOverride(place.entry, place.isRunning) };
}

function currentGapMode() {
  return resolveTowerGapMode({
    mode: state.ownGapMode ?? settings.towerGapMode,
    sessionMode: state.mode,
    cycleUnit: settings.towerGapCycleUnit,
    cycleValue: settings.towerGapCycleValue,
    leaderLap: state.leaderLaps,
    sessionTime: state.sessionTime,
  });
}

function raceGapCell({ entry, ahead, lapsToAhead }: RowPlace): GapCell {
  if (columnShown() === "startingTyres") {
    const letter = tyreLetterFrom(entry.tyre);
    return {
      gap: tyreNameFromLetter(letter),
      gapColor: tyreColorFromLetter(letter) || null,
      gapCenter: true,
    };
  }
  const lapCell = chosenLapCell(entry);
  if (lapCell) return lapCell;
  if (columnShown() === "surname") return { gap: "", useFullName: true };
  if (!state.showGaps) return { gap: "" };
  const count = countCell(entry);
  if (count) return count;

  const gapMode = currentGapMode();
  if (!ahead) return { gap: GAP_LABELS[gapMode], gapCenter: true };
  const laps = gapMode === "leader" ? Math.floor(Number(entry.lapsBehind) || 0) : lapsToAhead;
  if (laps > 0) return { gap: laps === 1 ? "+1 LAP" : `+${laps} LAPS` };
  return { gap: fmtGapRace(gapMode === "leader" ? entry.gapToLeader : intervalBetween(ahead, entry)) };
}

/** Practice and qualifying: best laps, and how far they are apart. */
function timedGapCell({ entry, ahead }: RowPlace, flashes: LapFlashes): GapCell {
  const lapCell = chosenLapCell(entry);
  if (lapCell) return lapCell;
  const improvedLap = notePersonalBest(entry, flashes);
  const count = countCell(entry);
  if (count) return count;
  if (columnShown() === "surname") return { gap: "", useFullName: true };

  const best = lapTime(entry.bestLapTime);
  if (!best) return { gap: "No Time" };
  if (improvedLap) return { gap: fmtLapTimeSeconds(improvedLap), gapColor: flashes.pbGreen };
  const behind = ahead ? fmtGapOther(entry.gapToLeader) : "";
  return { gap: behind || fmtLapTimeSeconds(best) };
}

function chosenLapCell(entry: PositionEntry): GapCell | null {
  const column = columnShown();
  if (column !== "bestLap" && column !== "lastLap") return null;
  const lap = column === "bestLap" ? entry.bestLapTime : entry.lastLapTime;
  return { gap: fmtLapTimeSeconds(lap) || "No Time" };
}

function countCell(entry: PositionEntry): GapCell | null {
  const column = columnShown();
  if (!isStatColumn(column)) return null;
  return { gap: wholeText(column === "tyreAge" ? entry.tyreAge : entry.pitStops) };
}

/** What a car that has gone or is on its out lap says instead of its gap. */
function gapOverride(entry: PositionEntry, isRunning: boolean): GapCell | null {
  const column = columnShown();
  if (isRunning && entry.pitStatus === "out") {
    if (state.mode !== "RACE" || column === "surname") return null;
    return { gap: "Out", gapColor: null, gapCenter: column === "startingTyres", gapIsOut: true };
  }
  const isOutLap = isRunning && (entry.isOutLap === true || entry.pitStatus === "outlap");
  if (!isOutLap || KEEP_GAP_ON_OUT_LAP.includes(column)) return null;
  return { gap: "OUT LAP", gapCenter: false };
}

/** The car's improved lap while it flashes, else null. */
function notePersonalBest(entry: PositionEntry, flashes: LapFlashes): number | null {
  const { previousBestLap, improvedAt, pbFlashMs, now } = flashes;
  const best = lapTime(entry.bestLapTime);
  if (best) {
    const previous = previousBestLap?.get(entry.carIdx) ?? 0;
    if (previous > 0 && previous - best > SAME_LAP_S)
      improvedAt?.set(entry.carIdx, { ts: now, lapTime: best });
    previousBestLap?.set(entry.carIdx, best);
  } else {
    // Somebody else may drive it by now.
    previousBestLap?.delete(entry.carIdx);
  }
  const improved = improvedAt?.get(entry.carIdx);
  if (!improved) return null;
  return flashes.playbackPresentationActive || now - improved.ts < pbFlashMs ? improved.lapTime : null;
}

function intervalBetween(ahead: PositionEntry, entry: PositionEntry): number | undefined {
  if (isTime(entry.interval)) return entry.interval;
  if (!isTime(entry.gapToLeader) || !isTime(ahead.gapToLeader)) return undefined;
  return Math.max(0, entry.gapToLeader - ahead.gapToLeader);
}

/** 0 for "no time". */
export function lapTime(seconds: unknown): number {
  return isTime(seconds) && seconds > 0 ? seconds : 0;
}

function wholeText(count: unknown): string {
  // The host was not there to count.
  if (count === undefined) return "";
  return String(Math.trunc(Number(count)) || 0);
}
