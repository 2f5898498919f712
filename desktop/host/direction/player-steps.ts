// The clip player does one thing after the other: what the operator asks for waits until the picture is whole.

import type { HostAnswer } from "../../../contract/bridge";
import { PlayerFault, type PlayerText } from "./clip-tape";

export interface PlayerSteps {
  readonly isBusy: boolean;
  /** Answers once the step is done, or why it could not be. */
  take(step: () => Promise<void>): Promise<HostAnswer>;
}

export function createPlayerSteps(giveUp: (reason: PlayerText) => Promise<void>): PlayerSteps {
  let lastDone: Promise<unknown> = Promise.resolve();
  let waiting = 0;

  async function answerTo(step: () => Promise<void>): Promise<HostAnswer> {
    try {
      await step();
      return { ok: true };
    } catch (error) {
      const isExpected = error instanceof PlayerFault;
      await giveUp(isExpected ? error.text : { key: "highlights.playerFailed" });
      if (!isExpected) throw error;
      return { ok: false, ...("message" in error.text && error.text.message) };
    } finally {
      waiting--;
    }
  }

  return {
    get isBusy() {
      return waiting > 0;
    },
    take(step) {
      waiting++;
      const done = lastDone.then(() => answerTo(step));
      lastDone = done.catch(() => {});
      return done;
    },
  };
}
