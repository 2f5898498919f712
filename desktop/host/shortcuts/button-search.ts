// Finds the button that somebody presses twice. Every wheel writes its reports in a way of its own: nothing tells which
// bits are buttons and which belong to a pedal or to the steering angle, except how they move.

import type { ReportBit } from "./wheel-button";

export interface ButtonSearch {
  /** The button, at the end of its second press. */
  take(report: Uint8Array, nowMs: number): ReportBit | undefined;
}

interface ByteWatch {
  /** What it read while nobody touched the wheel. */
  lowest: number;
  highest: number;
  /** The wheel was silent until now, as some are while nothing moves. */
  isGuessed: boolean;
  last: number;
  /** Since when it reads this. */
  sinceMs: number;
  isCleanPress: boolean;
  /** The bit of the last press, while nothing else has moved in this byte since. */
  pressedBefore: number;
}

/** Sensors tremble faster than any finger. */
const SHORTEST_PRESS_MS = 15;

/** Whatever moves before `calibratedAtMs` is no button. */
export function createButtonSearch(calibratedAtMs: number): ButtonSearch {
  const bytes: ByteWatch[] = [];

  return {
    take(report, nowMs) {
      const isCalibrated = nowMs >= calibratedAtMs;
      let hasByteBeforeMoved = false;
      for (const [at, value] of report.entries()) {
        const watch = (bytes[at] ??= watchFrom(value, isCalibrated, nowMs));
        if (!isCalibrated) {
          watch.lowest = Math.min(watch.lowest, value);
          watch.highest = Math.max(watch.highest, value);
        }
        // The upper half of an angle may change a single bit, as a button does, but never without its lower half.
        if (hasByteBeforeMoved) watch.isCleanPress = false;
        const hasMoved = value !== watch.last;
        const isStill = watch.lowest === watch.highest;
        const pressed = hasMoved && isStill ? pressedTwice(watch, value, hasByteBeforeMoved, nowMs) : 0;
        if (pressed) return { byte: at, bit: Math.log2(pressed) };
        hasByteBeforeMoved = hasMoved && (value < watch.lowest || value > watch.highest);
        if (hasMoved) Object.assign(watch, { last: value, sinceMs: nowMs });
      }
      return undefined;
    },
  };
}

function watchFrom(value: number, isGuessed: boolean, nowMs: number): ByteWatch {
  return {
    lowest: value,
    highest: value,
    isGuessed,
    last: value,
    sinceMs: nowMs,
    isCleanPress: false,
    pressedBefore: 0,
  };
}

/** The bit that was released now, when that ends its second press. */
function pressedTwice(watch: ByteWatch, value: number, isUpperHalf: boolean, nowMs: number): number {
  const isGuessed = watch.isGuessed;
  watch.isGuessed = false;
  const rest = watch.lowest;
  if (isGuessed && isOneBit(rest ^ value) && value < rest) {
    // What looked like rest was the first press.
    watch.lowest = watch.highest = value;
    watch.pressedBefore = rest ^ value;
    return 0;
  }
  if (value !== rest) {
    watch.isCleanPress = watch.last === rest && isOneBit(value ^ rest) && value > rest && !isUpperHalf;
    return 0;
  }
  const isPress = watch.isCleanPress && nowMs - watch.sinceMs >= SHORTEST_PRESS_MS;
  const released = isPress ? watch.last ^ rest : 0;
  if (released === watch.pressedBefore) return released;
  watch.pressedBefore = released;
  return 0;
}

function isOneBit(bits: number): boolean {
  return bits !== 0 && (bits & (bits - 1)) === 0;
}
