// The tower's own words for gaps, lap times and tyres.
import { NO_TIME_MARKERS } from "../../../contract/positions";
import { resolveTyreLetter } from "../driver-format";
import { truncatedClock, truncatedFixed } from "../time-format";
import { tyres } from "./state";

export * from "../driver-format";

/** The feed's ways to say "no time". */
export function isSentinel(value: unknown): boolean {
  return typeof value !== "number" || Number.isNaN(value) || NO_TIME_MARKERS.includes(value);
}

/** "+2.3", from a minute on "+1:15.3". */
export function fmtGapRace(seconds: unknown): string {
  if (!isTime(seconds)) return "";
  const behind = Math.abs(seconds);
  return "+" + (behind >= 60 ? truncatedClock(behind, 1) : truncatedFixed(behind, 1));
}

/** "+0.345" behind a best lap. */
export function fmtGapOther(seconds: unknown): string {
  if (!isTime(seconds)) return "";
  return (seconds > 0 ? "+" : "") + truncatedFixed(seconds, 3);
}

/** "1:23.456", under a minute "59.999". */
export function fmtLapTimeSeconds(seconds: unknown): string {
  return isTime(seconds) && seconds > 0 ? truncatedClock(seconds, 3, { omitZeroMinutes: true }) : "";
}

export function tyreLetterFrom(tyre: unknown): string {
  return resolveTyreLetter(tyre, tyres.map);
}

/** The class text of a tyre cell. */
export function tyreClass(tyre: unknown): string {
  const letter = resolveTyreLetter(tyre);
  return letter ? `tyre tyre--${letter}` : "tyre";
}

export function isTime(value: unknown): value is number {
  return Number.isFinite(value) && !isSentinel(value);
}
