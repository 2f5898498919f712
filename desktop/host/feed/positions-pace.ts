// How often pages hear of the running order: five times a second, and at once when a place changes.

import type { LivePositions } from "../../../contract/positions";

const PERIOD_MS = 200;

export function createPositionsPace() {
  let lastSentMs = Number.NEGATIVE_INFINITY;
  let lastOrder = "";
  return {
    isDue({ positions }: LivePositions, nowMs: number): boolean {
      const order = positions.map((position) => position.carIdx).join();
      // Frames come every 60 ms or so: waiting for the full period would make it a quarter longer.
      if (order === lastOrder && nowMs - lastSentMs < PERIOD_MS - 15) return false;
      lastOrder = order;
      lastSentMs = nowMs;
      return true;
    },
  };
}
