// How times are written on cards, and the colours of a lap's sectors.

import type { SectorTimes } from "../../../contract/positions";
import { truncatedClock, truncatedFixed, truncateScaled } from "../time-format";
import { isAtMost, isPositive } from "./lap-time-rules";

/** Sectors are read off between two frames, the official time is not. */
export const MEASURED_WITHIN_S = 0.02;

export type SectorColor = "" | "purple" | "green" | "yellow";

export function sectorColor(shown: {
  carIdx: number;
  sector: number;
  time: number | null | undefined;
  overallBest: readonly (number | null)[];
  overallBestHolder: readonly number[];
  personalBest: ReadonlyMap<number, readonly (number | null)[]>;
}): SectorColor {
  const { carIdx, sector, time } = shown;
  if (!time) return "";
  const sessionBest = shown.overallBest[sector] ?? Number.POSITIVE_INFINITY;
  const isHolder = shown.overallBestHolder[sector] === carIdx;
  if (isHolder && Number.isFinite(sessionBest) && isAtMost(time, sessionBest)) return "purple";
  const ownBest = shown.personalBest.get(carIdx)?.[sector] ?? Number.POSITIVE_INFINITY;
  return isAtMost(time, ownBest) ? "green" : "yellow";
}

export function formatTimer(seconds: unknown): string {
  return isPositive(seconds) ? truncatedClock(seconds, 1, { omitZeroMinutes: true }) : "0.0";
}

export function formatLapTime(seconds: unknown): string {
  return isPositive(seconds) ? truncatedClock(seconds, 3, { omitZeroMinutes: true }) : "";
}

export const formatReferenceTime = formatLapTime;

export function formatSectorTime(seconds: unknown): string {
  return isPositive(seconds) ? truncatedFixed(seconds, 3) : "";
}

/** A lap's sectors to be shown beside it: each cut for itself, they would not add up to its time. */
export function sectorsWithinLap(lapTime: number, sectors: SectorTimes): SectorTimes {
  const [first, second, third] = sectors;
  if (!first || !second || !third || Math.abs(first + second + third - lapTime) > MEASURED_WITHIN_S)
    return sectors;
  const [one, two, all] = [first, first + second, lapTime].map((time) => truncateScaled(time, 3)!);
  return [one!, two! - one!, all! - two!];
}

export function formatDelta(seconds: unknown): string {
  if (typeof seconds !== "number" || !Number.isFinite(seconds)) return "—";
  return (seconds < 0 ? "-" : "+") + truncatedFixed(Math.abs(seconds), 3);
}
