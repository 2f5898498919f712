import { expect, test } from "vitest";
import type { SimulatorCommand } from "../simulator";
import { windowMessages } from "./window-message";

test.each<[string, SimulatorCommand, [first: number, second: number][]]>([
  ["a car", { kind: "camera", carNumber: "7", group: 11 }, [[0x0007_0001, 11]]],
  ["its namesake with a zero", { kind: "camera", carNumber: "07", group: 11 }, [[(2007 << 16) | 1, 11]]],
  ["two zeros", { kind: "camera", carNumber: "007", group: 11 }, [[(3007 << 16) | 1, 11]]],
  ["whoever leads", { kind: "camera", carNumber: "leader", group: 4 }, [[0xfffe_0000, 4]]],
  ["double speed", { kind: "replaySpeed", speed: 2, slowMotion: false }, [[0x0002_0003, 0]]],
  ["half speed", { kind: "replaySpeed", speed: 1, slowMotion: true }, [[0x0001_0003, 1]]],
  ["backwards", { kind: "replaySpeed", speed: -1, slowMotion: false }, [[0xffff_0003, 0]]],
  [
    "a moment after the first minute",
    { kind: "replayToSessionTime", sessionNum: 2, sessionTimeMs: 1_200_500 },
    [[0x0002_000c, 1_200_500]],
  ],
  ["a frame", { kind: "replayToFrame", frameNum: 432_000 }, [[4, 432_000]]],
  [
    "live again, and running",
    { kind: "replayToEnd" },
    [
      [0x0001_0005, 0],
      [0x0001_0003, 0],
    ],
  ],
])("%s", (_, command, messages) => {
  expect(windowMessages(command).map(({ first, second }) => [first, second])).toEqual(messages);
});
