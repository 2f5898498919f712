// What the host's clock says, by which its messages name moments. The clock on the wall may say something else on this page than it did
// there: somebody may set it at any time.

import { wallClockMs } from "./wall-clock";

/** Of the page's own clock, until then unknown. */
let aheadMs = Number.NEGATIVE_INFINITY;

/** From each message that tells it. They may be read late, but never early. */
export function hearServerTime(told: unknown): void {
  if (typeof told === "number") aheadMs = Math.max(aheadMs, told - performance.now());
}

/** Behind a new connection may be another host. */
export function forgetServerTime(): void {
  aheadMs = Number.NEGATIVE_INFINITY;
}

export function serverTime(): number {
  return Number.isFinite(aheadMs) ? performance.now() + aheadMs : wallClockMs();
}
