// What the panel's highlights player asks of the graphics while it works the replay.

import type { HostAnswer, Refusal } from "../../../contract/bridge";
import { isObject } from "../../../public/js/is-object";
import type { ClipMoment, ClipPlayer } from "../direction/clip-player";
import type { Reel } from "../direction/reel";
import type { Operations } from "./bridge";

type ClipOperation =
  | "highlightsValidatePlayback"
  | "hlPlaybackStart"
  | "hlPlaybackStop"
  | "hlPlaybackPause"
  | "hlPlaybackResume"
  | "hlPlaybackSpeed"
  | "hlPlaybackSeek"
  | "hlReturnLive"
  | "hlTransitionBegin"
  | "hlTransitionFinish"
  | "miniclipPresentation";

const INVALID: Refusal = Object.freeze({ ok: false, code: "config.invalidValue" });
const LONGEST_RACE_LAPS = 999;

export function createClipOperations(player: ClipPlayer, reel: Reel): Pick<Operations, ClipOperation> {
  return {
    highlightsValidatePlayback: (clipId) => player.prepare(String(clipId)),
    hlPlaybackStart(sessionNum, sessionTime, seconds, speed, isHeld, clipId, neighbours) {
      const moment = momentFrom(sessionNum, sessionTime, seconds);
      if (!moment || !isSpeed(speed)) return INVALID;
      const { previous, next } = isObject(neighbours) ? neighbours : {};
      const reelOf = { previous: textFrom(previous), next: textFrom(next) };
      return player.start({ ...moment, clipId: String(clipId), speed, isHeld: isHeld === true, ...reelOf });
    },
    hlPlaybackStop: (isKept) => player.stop(isKept === true),
    hlPlaybackPause: player.pause,
    hlPlaybackResume: player.resume,
    hlPlaybackSpeed: (speed) => (isSpeed(speed) ? player.setSpeed(speed) : INVALID),
    hlPlaybackSeek(sessionNum, sessionTime, seconds) {
      const moment = momentFrom(sessionNum, sessionTime, seconds);
      return moment ? player.seek(moment) : INVALID;
    },
    hlReturnLive: player.returnToLive,
    hlTransitionBegin(lap) {
      const isLap = typeof lap === "number" && Number.isInteger(lap) && lap >= 1 && lap <= LONGEST_RACE_LAPS;
      return isLap ? player.announceLap(lap) : INVALID;
    },
    hlTransitionFinish: (id, isDropped) =>
      typeof id === "number" ? player.finishLapCard(id, isDropped === true) : INVALID,
    miniclipPresentation: (command, mode) => reelAnswer(command, mode),
  };

  function reelAnswer(command: unknown, mode: unknown): HostAnswer<{ active: boolean }> {
    player.noteReelPoll();
    if (command === "start" && (mode === "miniclip" || mode === "dynamic")) reel.begin(mode);
    else if (command === "resume") reel.goOn();
    else if (command === "pause") reel.pause();
    else if (command === "stop") reel.end();
    else if (command !== "alive") return INVALID;
    return { ok: true, active: reel.isOn };
  }
}

function momentFrom(sessionNum: unknown, sessionTime: unknown, seconds: unknown): ClipMoment | undefined {
  const isMoment = [sessionNum, sessionTime, seconds].every((value) => Number.isFinite(value));
  return isMoment ? ({ sessionNum, sessionTime, seconds } as ClipMoment) : undefined;
}

function isSpeed(value: unknown): value is number {
  return typeof value === "number" && value > 0 && Number.isFinite(value);
}

function textFrom(value: unknown): string | undefined {
  return typeof value === "string" ? value : undefined;
}
