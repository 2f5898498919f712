// What can be asked of the simulator's replay itself. Every answer comes once frames show the effect.

import type { HostAnswer } from "../../../contract/bridge";
import { isObject } from "../../../public/js/common/is-object";
import type { DirectorConsole } from "../direction/console";
import { type Command, LEADER, type ReplayControls, type ReplayDesk } from "../direction/desk";
import type { Operations } from "./bridge";

type ReplayOperation =
  "replayState" | "replayGoto" | "replayPlay" | "replayPause" | "replaySpeed" | "replayCamera";

export function createReplayOperations(
  desk: ReplayDesk,
  { byHand }: Pick<DirectorConsole, "byHand">,
): Pick<Operations, ReplayOperation> {
  function command<Extra>(give: (controls: ReplayControls) => Command<Extra>): Promise<HostAnswer<Extra>> {
    return byHand((controls) => give(controls).done);
  }

  return {
    replayState: desk.state,
    replayGoto(sessionNum, sessionTimeMs, frameNum, options) {
      const { afterSeconds, timeoutMs } = isObject(options) ? options : {};
      const place =
        typeof frameNum === "number"
          ? { frameNum }
          : { sessionNum: numberFrom(sessionNum), sessionTimeMs: numberFrom(sessionTimeMs) };
      return command(({ seek }) =>
        seek(place, { afterSeconds: optionalNumber(afterSeconds), timeoutMs: optionalNumber(timeoutMs) }),
      );
    },
    replayPlay: () => command(({ setSpeed }) => setSpeed(1)),
    replayPause: () => command(({ setSpeed }) => setSpeed(0)),
    replaySpeed: (speed) => command(({ setSpeed }) => setSpeed(numberFrom(speed))),
    replayCamera: (car, group, groupName) =>
      command(({ pointCamera }) =>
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
