// What panels hear of the clip player: every change at once, and while a clip plays how far it is.

import type { PlayerPhase, ReelPlayer } from "../../../contract/highlights";
import type { PlayerText } from "./clip-tape";

export interface PlayerReport {
  readonly state: ReelPlayer;
  readonly phase: PlayerPhase;
  onChange(tell: (state: ReelPlayer) => void): void;
  /** Without a text, the phase speaks for itself. */
  change(phase: PlayerPhase, text?: PlayerText): void;
  repeat(): void;
  /** The clip has played on. */
  goOn(): void;
}

const TOLD_EVERY_MS = 250;

export function createPlayerReport(progress: () => Omit<ReelPlayer, "phase" | "text">): PlayerReport {
  let phase: PlayerPhase = "idle";
  let text: PlayerText | undefined;
  let toldMs = 0;
  let tell: (state: ReelPlayer) => void = () => {};

  const stateNow = (): ReelPlayer => ({ phase, ...(text && { text }), ...progress() });

  function repeat(): void {
    toldMs = performance.now();
    tell(stateNow());
  }

  return {
    get state() {
      return stateNow();
    },
    get phase() {
      return phase;
    },
    onChange(listener) {
      tell = listener;
    },
    change(next, words) {
      phase = next;
      text = words;
      repeat();
    },
    repeat,
    goOn() {
      if (performance.now() - toldMs >= TOLD_EVERY_MS) repeat();
    },
  };
}
