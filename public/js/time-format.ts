// The one way from seconds to text. Times are cut, never rounded up: no graphic may show a better time than the one
// driven.

/** The number cut at that many decimals; null for anything but a finite number. */
export function truncateScaled(value: unknown, digits = 0): number | null {
  const number = finiteOrNull(value);
  if (number === null) return null;
  return (Math.sign(number) * wholeUnits(number, digits)) / 10 ** decimals(digits);
}

/** Between two times as they are shown, to the thousandth: whoever reckons himself must not find another one. */
export function differenceShown(time: number, other: number): number {
  const difference = truncateScaled(time, 3)! - truncateScaled(other, 3)!;
  // Within the same thousandth, one of them was the quicker all the same.
  return Math.abs(difference) < 0.0005 ? time - other : difference;
}

/** Always with exactly that many decimals: "5.000". Empty for anything but a finite number. */
export function truncatedFixed(value: unknown, digits = 0): string {
  const number = finiteOrNull(value);
  if (number === null) return "";
  return signOf(number) + fixedText(wholeUnits(number, digits), digits);
}

/** Minutes and seconds, without hours: "1:05.432", "60:00.000". Empty for anything but a finite number. */
export function truncatedClock(seconds: unknown, digits = 3, { omitZeroMinutes = false } = {}): string {
  const number = finiteOrNull(seconds);
  if (number === null) return "";
  const units = wholeUnits(number, digits);
  const unitsPerMinute = 60 * 10 ** decimals(digits);
  const minutes = Math.floor(units / unitsPerMinute);
  const secondsText = fixedText(units % unitsPerMinute, digits);
  if (omitZeroMinutes && minutes === 0) return signOf(number) + secondsText;
  const width = decimals(digits) === 0 ? 2 : decimals(digits) + 3;
  return `${signOf(number)}${minutes}:${secondsText.padStart(width, "0")}`;
}

// Binary fractions fall just short of the time they mean: 90.8 s, cut as it is, would read 1:30.799. Snapped to the
// simulator's own precision of a tenth of a millisecond first, it is cut in whole numbers.
function wholeUnits(value: number, digits: number): number {
  const tenthsOfMs = Math.round(Math.abs(value) * 10_000);
  return Math.floor((tenthsOfMs * 10 ** decimals(digits)) / 10_000);
}

function fixedText(units: number, digits: number): string {
  const places = decimals(digits);
  if (places === 0) return String(units);
  const scale = 10 ** places;
  return `${Math.floor(units / scale)}.${String(units % scale).padStart(places, "0")}`;
}

function decimals(digits: number): number {
  return digits > 0 ? Math.floor(digits) : 0;
}

function signOf(value: number): string {
  return value < 0 ? "-" : "";
}

function finiteOrNull(value: unknown): number | null {
  // A missing time would otherwise convert to 0 and stand there as a lap of no length.
  if (typeof value !== "number" && (typeof value !== "string" || value.trim() === "")) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}
