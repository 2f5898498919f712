// Sixty pictures a second are enough. On faster displays every second, third or fourth refresh is drawn, so that the film does
// not take from the game what nobody sees.

const TARGET_FRAME_MS = 1000 / 60;
/** Refreshes that are measured together. Some come late, and the next ones sooner: the fourth shortest is the display's own pace. */
const MEASURED = 12;
const OWN_PACE = 3;
/** After a longer wait the page was busy or hidden. */
const STALL_MS = 100;
/** Of a refresh that may be missing to the next whole number: at 100 Hz every second one is drawn, since 50 a second will do. */
const MAY_MISS = 0.35;

interface FramePacing {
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
        periodMs = deltas.sort((one, other) => one - other)[OWN_PACE]!;
        every = Math.max(1, Math.floor(TARGET_FRAME_MS / periodMs + MAY_MISS));
        deltas = [];
      }
      // Half a refresh earlier or later is still the same one.
      if (timestamp - drawn < (every - 0.5) * periodMs) return false;
      drawn = timestamp;
      return true;
    },
    restart() {
      drawn = Number.NEGATIVE_INFINITY;
    },
  };
}
