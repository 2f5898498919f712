import { expect, test } from "vitest";
import { weekendMoment } from "../simulator/simulated-weekend";
import { createPictureWatch } from "./picture";

interface Picture {
  framesBehind: number;
  SimMode: string;
  isReplaying?: boolean;
  hasReel?: boolean;
}

test.each<[string, Picture, boolean]>([
  ["the live race", { framesBehind: 0, SimMode: "full" }, false],
  ["a replay of it", { framesBehind: 6000, SimMode: "full" }, true],
  ["a replay of the automatic director's", { framesBehind: 6000, SimMode: "full", isReplaying: true }, false],
  ["a saved replay", { framesBehind: 6000, SimMode: "replay" }, false],
  ["highlights of a saved replay", { framesBehind: 6000, SimMode: "replay", hasReel: true }, true],
])("the panel offers the way back from %s", (_, given, isPast) => {
  const { framesBehind, SimMode, isReplaying = false, hasReel = false } = given;
  const watch = createPictureWatch({
    auto: {
      state: { active: isReplaying, mode: "manual", playback: { active: false }, history: [], queued: 0 },
      isReplaying,
    },
    isReelOnAir: () => hasReel,
    session: () => ({ WeekendInfo: { SimMode } }),
    onChange() {},
  });
  watch.follow({ ...weekendMoment(2, 600).telemetry, ReplayFrameNumEnd: framesBehind });
  expect(watch.state.isPast).toBe(isPast);
});
