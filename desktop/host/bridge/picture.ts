// What every page of the panel has to say of the picture on air: that viewers still see the past, and that the automatic director
// has stopped, since whoever takes over for a moment easily forgets both.

import type { PictureState } from "../../../contract/director";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";
import type { AutoDirector } from "../direction/auto-director";
import { isReplay, isSavedReplay } from "../simulator/tape";

export interface PictureWatch {
  readonly state: PictureState;
  /** For every frame. */
  follow(telemetry: Telemetry): void;
  /** The simulator has gone, and its picture too. */
  lose(): void;
  /** The operator wants the automatic director to be off. */
  excuseDirector(): void;
}

export interface PictureWatchParts {
  auto: Pick<AutoDirector, "state" | "isReplaying">;
  /** Of the highlights. */
  isReelOnAir(): boolean;
  session(): SessionInfoRecord;
  onChange(state: PictureState): void;
}

const LIVE: PictureState = { isPast: false, hasDirectorStopped: false };

export function createPictureWatch({
  auto,
  isReelOnAir,
  session,
  onChange,
}: PictureWatchParts): PictureWatch {
  let state = LIVE;
  let wasDirected = false;

  function change(next: PictureState): void {
    const isNews = next.isPast !== state.isPast || next.hasDirectorStopped !== state.hasDirectorStopped;
    state = next;
    if (isNews) onChange(state);
  }

  return {
    get state() {
      return state;
    },
    follow(telemetry) {
      const { active } = auto.state;
      wasDirected ||= active;
      change({
        // A saved replay has no other picture, but a reel of it has an end, and the automatic director ends his replays himself.
        isPast: isReplay(telemetry) && (!isSavedReplay(session()) || isReelOnAir()) && !auto.isReplaying,
        hasDirectorStopped: wasDirected && !active,
      });
    },
    lose: () => change({ ...state, isPast: false }),
    excuseDirector() {
      wasDirected = false;
      change({ ...state, hasDirectorStopped: false });
    },
  };
}
