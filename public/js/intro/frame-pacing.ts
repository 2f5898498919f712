// Sixty pictures a second are enough. On faster displays every second, third or fourth refresh is drawn, so that the film does
// not take from the game what nobody sees.

const TARGET_FRAME_MS = 1000 / 60;
const MEASURED = 12;
const STALL_MS = 100;

export interface FramePacing {
  /** Asked once at every refresh of the display. */
  frameDue(timestamp: number): boolean;
  /** The next refresh is drawn in any case. */
  restart(): void;
}

export function createFramePacing(): FramePacing {
  let last = 0;
  let deltas: number[] = [];
  let every = 1;
  let periodMs = 0;
  let drawn = Number.NEGATIVE_INFINITY;

  return {
    frameDue(timestamp) {
      const delta = timestamp - last;
      last = timestamp;
      if (delta > 0 && delta < STALL_MS) deltas.push(delta);
      if (deltas.length === MEASURED) {
        periodMs = deltas.sort((one, other) => one - other)[3]!;
        every = Math.max(1, Math.floor(TARGET_FRAME_MS / periodMs + 0.35));
        deltas = [];
      }
      if (timestamp - drawn < (every - 0.5) * periodMs) return false;
      drawn = timestamp;
      return true;
    },
    restart() {
      drawn = Number.NEGATIVE_INFINITY;
    },
  };
}
