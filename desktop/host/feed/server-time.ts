// The clock by which messages name moments. It never jumps, and pages are told what it says: the PC may put the clock on the wall right at
// any time, and host and pages would hear of that up to a minute apart.

/** `atMs` as `performance.now()` said it here. Milliseconds since the epoch, as the PC had them when the host was started. */
export function serverTime(atMs = performance.now()): number {
  return Math.round(performance.timeOrigin + atMs);
}
