// How the name tag stood at a past moment when no page over the game was there to note it: it goes by where the live camera
// was, and the recorded race says that.

import { LONGEST_STEP_S } from "../../../contract/telemetry";
import {
  CAMERA_SETTLE_MS,
  NAMETAG_EXIT_PHASE_MS,
  type NameTagPresentation,
  restedPresentation,
} from "../../../public/js/nametag-presentation";
import type { SessionMoment, Timeline } from "./timeline";

export type NameTagMemory = (then: SessionMoment, carIdx: number) => NameTagPresentation;

/** A replay looks at one moment after the other. Whatever is further away has to be looked up again. */
const NEAR_S = 1;

/** As far back as a card can have come that still shows. */
export function nameTagReachS(showMs: number): number {
  return (CAMERA_SETTLE_MS + showMs + NAMETAG_EXIT_PHASE_MS) / 1000 + LONGEST_STEP_S;
}

export function createNameTagMemory(
  timeline: Pick<Timeline, "telemetry">,
  showMs: () => number,
): NameTagMemory {
  let last = { sessionNum: -1, sessionTime: 0, carIdx: -1, since: 0 };

  /** Since when the live camera had been on its car. */
  function restedSince({ sessionNum, sessionTime }: SessionMoment): number {
    const from = { sessionNum, sessionTime: sessionTime - nameTagReachS(showMs()) };
    let camera = { carIdx: -1, since: sessionTime };
    for (const { SessionNum, SessionTime, CamCarIdx } of timeline.telemetry(() => 0, from)) {
      if (SessionNum !== sessionNum || SessionTime > sessionTime) break;
      if (CamCarIdx !== camera.carIdx) camera = { carIdx: CamCarIdx, since: SessionTime };
    }
    return camera.since;
  }

  return (then, carIdx) => {
    const { sessionNum, sessionTime } = then;
    const passedS = sessionTime - last.sessionTime;
    const isNext = last.sessionNum === sessionNum && passedS >= 0 && passedS < NEAR_S;
    const since = isNext && last.carIdx === carIdx ? last.since : restedSince(then);
    last = { sessionNum, sessionTime, carIdx, since };
    return restedPresentation(carIdx, (sessionTime - since) * 1000, showMs());
  };
}
