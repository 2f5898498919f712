// What the panel's buttons ask of the highlights player. Every panel hears from it what became of that.

import type { SeekRequest } from "../../../contract/highlights";
import { isObject } from "../../../public/js/common/is-object";
import type { ClipPlayer } from "../direction/clip-player";
import { FASTEST, SLOWEST } from "../direction/desk";
import { refuse } from "../refusal";
import type { Operations } from "./bridge";

type ClipOperation =
  | "getReelPlayer"
  | "hlPlaybackStart"
  | "hlPlaybackStop"
  | "hlPlaybackPause"
  | "hlPlaybackResume"
  | "hlPlaybackSpeed"
  | "hlPlaybackSeek";

export function createClipOperations(player: ClipPlayer): Pick<Operations, ClipOperation> {
  return {
    getReelPlayer: () => ({ ...player.state, sequence: [...player.reel] }),
    hlPlaybackStart(request) {
      const { clipId, again } = isObject(request) ? request : {};
      return player.play({ ...(typeof clipId === "string" && { clipId }), again: again === true });
    },
    hlPlaybackStop: player.stop,
    hlPlaybackPause: player.pause,
    hlPlaybackResume: player.resume,
    hlPlaybackSpeed: (speed) =>
      isNumber(speed) && speed >= SLOWEST && speed <= FASTEST
        ? player.setSpeed(speed)
        : refuse("config.invalidValue"),
    hlPlaybackSeek(request) {
      const move = moveFrom(request);
      return move ? player.seek(move) : refuse("config.invalidValue");
    },
  };
}

function moveFrom(request: unknown): SeekRequest | undefined {
  const { clips, seconds, share } = isObject(request) ? request : {};
  if (clips === 1 || clips === -1) return { clips };
  if (isNumber(seconds)) return { seconds };
  return isNumber(share) ? { share } : undefined;
}

function isNumber(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value);
}
