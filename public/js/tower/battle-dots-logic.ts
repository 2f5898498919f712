// When the dust of a gap box bursts out of it as the box comes, and goes back into it.

/** Length of a gap box's entry, the same as the whole panel's. */
export const BATTLE_DOTS_DURATION_MS = 2000;
export const BATTLE_DOTS_EXIT_DURATION_MS = 600;

// The cloud bursts while the number opens: the box stands still by then.
const CLOUD_FROM_MS = 1250;
const CLOUD_LENGTH_MS = 720;

/** Of the cloud's own course; it shows from 0 up to, not including, 1. */
export function battleDotsEntryProgress(elapsedMs: number): number {
  return (elapsedMs - CLOUD_FROM_MS) / CLOUD_LENGTH_MS;
}

/** The same course backwards, over the whole exit. */
export function battleDotsExitProgress(elapsedMs: number): number {
  return 1 - Math.max(0, elapsedMs) / BATTLE_DOTS_EXIT_DURATION_MS;
}
