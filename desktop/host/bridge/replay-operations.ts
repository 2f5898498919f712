// What can be asked of the simulator's replay itself. Every answer comes once frames show the effect.

import { isObject } from "../../../public/js/common/is-object";
import type { DirectorConsole } from "../direction/console";
import { LEADER, type ReplayDesk } from "../direction/desk";
import type { Operations } from "./bridge";

type ReplayOperation =
  "replayState" | "replayGoto" | "replayPlay" | "replayPause" | "replaySpeed" | "replayCamera";

export function createReplayOperations(
  desk: ReplayDesk,
  { byHand }: Pick<DirectorConsole, "byHand">,
): Pick<Operations, ReplayOperation> {
  return {
    replayState: desk.state,
    replayGoto(sessionNum, sessionTimeMs, frameNum, options) {
      const { afterSeconds, timeoutMs } = isObject(options) ? options : {};
      const place =
        typeof frameNum === "number"
          ? { frameNum }
          : { sessionNum: numberFrom(sessionNum), sessionTimeMs: numberFrom(sessionTimeMs) };
      return byHand(({ seek }) =>
        seek(place, { afterSeconds: optionalNumber(afterSeconds), timeoutMs: optionalNumber(timeoutMs) }),
      );
    },
    replayPlay: () => byHand(({ setSpeed }) => setSpeed(1)),
    replayPause: () => byHand(({ setSpeed }) => setSpeed(0)),
    replaySpeed: (speed) => byHand(({ setSpeed }) => setSpeed(numberFrom(speed))),
    replayCamera: (car, group, groupName) =>
      byHand(({ pointCamera }) =>
        pointCamera({
          // The camera follows whoever leads where a clip is about no car of its own.
          car: String(car ?? "") || LEADER,
          group: optionalNumber(group) ?? null,
          groupName: typeof groupName === "string" ? groupName : "",
        }),
      ),
  };
}

/** What is no number is refused with the command. */
function numberFrom(value: unknown): number {
  return optionalNumber(value) ?? Number.NaN;
}

function optionalNumber(value: unknown): number | undefined {
  return typeof value === "number" ? value : undefined;
}
