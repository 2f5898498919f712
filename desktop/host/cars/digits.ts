// The digits on the cars' doors, as the workshop sets them side by side in assets/cars/digits.png. Each pixel tells how
// far it is from the digit's edge.

import type { Pixels } from "./png";

/** Of one digit's cell, in pixels. */
export const DIGITS = {
  width: 104,
  height: 148,
  top: 14,
  capHeight: 120,
  /** A full byte is this far inside, an empty one this far outside. */
  reach: 12,
} as const;

/** Pixels from the edge of a digit, positive inside it; `x` and `y` count from its cell's corner. */
export function distanceToDigit(digits: Pixels, digit: number, x: number, y: number): number {
  if (x < 0 || y < 0 || x > DIGITS.width - 2 || y > DIGITS.height - 2) return -DIGITS.reach;
  const column = Math.floor(x);
  const row = Math.floor(y);
  const at = row * digits.width + digit * DIGITS.width + column;
  const { data, width } = digits;
  const across = x - column;
  const above = data[at]! + (data[at + 1]! - data[at]!) * across;
  const below = data[at + width]! + (data[at + width + 1]! - data[at + width]!) * across;
  return ((above + (below - above) * (y - row)) / 127.5 - 1) * DIGITS.reach;
}
