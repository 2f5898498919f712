import { expect, test } from "vitest";
import { createLapProgress, followLap, type LapReading } from "./lap-progress";

type Frame = [lapsCompleted: number, lapDistPct: number, place?: "pits"];

/** Sixteen frames a second; "…" in a story is a pause of 40 s. */
function drive(frames: (Frame | "…")[]): number[] {
  const progress = createLapProgress();
  let now = 100;
  return frames.flatMap((frame) => {
    if (frame === "…") {
      now += 40;
      return [];
    }
    now += 1 / 16;
    const [lapsCompleted, lapDistPct, place] = frame;
    const reading: LapReading = {
      lapsCompleted,
      lapsStarted: lapsCompleted + 1,
      lapDistPct,
      isInPit: place === "pits",
      lapTime: 90,
      crossedUnseenAt: now,
    };
    followLap(progress, now, reading);
    return [Number(progress.laps.toFixed(4))];
  });
}

test.each<[string, (Frame | "…")[], number[]]>([
  [
    "both values change at once",
    [
      [4, 0.998],
      [4, 0.9995],
      [5, 0.001],
    ],
    [4.998, 4.9995, 5.001],
  ],
  [
    "the counter comes a frame late",
    [
      [4, 0.999],
      [4, 0.0005],
      [5, 0.002],
    ],
    [4.999, 5.0005, 5.002],
  ],
  [
    "the counter comes a frame early",
    [
      [4, 0.998],
      [5, 0.9995],
      [5, 0.001],
    ],
    [4.998, 4.9995, 5.001],
  ],
  [
    "behind the start line",
    [
      [-1, 0.99],
      [-1, 0.999],
      [0, 0.001],
    ],
    [-0.01, -0.001, 0.001],
  ],
  [
    "on the out lap, from a stall past the line",
    [
      [-1, 0.02, "pits"],
      [-1, 0.021],
    ],
    [-0.98, -0.979],
  ],
  [
    "a single frame with a wrong place",
    [
      [4, 0.3],
      [4, 0.8],
      [4, 0.302],
    ],
    [4.3, 4.3, 4.302],
  ],
  [
    "reversing out of a run-off",
    [
      [4, 0.3],
      [4, 0.299],
      [4, 0.301],
    ],
    [4.3, 4.3, 4.301],
  ],
  [
    "reversing over the line and back",
    [
      [5, 0.001],
      [4, 0.9995],
      [5, 0.002],
    ],
    [5.001, 5.001, 5.002],
  ],
  [
    "towed to a stall far ahead: credited only when the car drives out",
    [[4, 0.5], [4, -1], "…", [4, 0.97, "pits"], [4, 0.975, "pits"], [4, 0.98]],
    [4.5, 4.5, 4.5, 4.5, 4.98],
  ],
  [
    "towed to a stall past the line, where the next lap counts",
    [[4, 0.5], [4, -1], "…", [5, 0.01, "pits"], [5, 0.02]],
    [4.5, 4.5, 5, 5.02],
  ],
  [
    "the counter goes on while the car is not drawn",
    [
      [4, 0.9],
      [4, -1],
      [5, -1],
    ],
    [4.9, 4.9, 5],
  ],
  ["seen for the first time in the pits", [[7, 0.97, "pits"]], [7.97]],
])("laps driven: %s", (_, frames, laps) => {
  expect(drive(frames)).toEqual(laps);
});

test("a car is seen to stop as soon where frames are far apart, as in the race so far", () => {
  const paceAfterHalt = (framesPerS: number) => {
    const progress = createLapProgress();
    for (let frame = 0; frame <= 2.5 * framesPerS; frame++) {
      const lapDistPct = 0.2 + 0.01 * Math.min(2, frame / framesPerS);
      followLap(progress, 100 + frame / framesPerS, {
        lapsCompleted: 4,
        lapsStarted: 5,
        lapDistPct,
        isInPit: true,
        lapTime: 90,
        crossedUnseenAt: 100,
      });
    }
    return progress.lapsPerS;
  };
  expect(paceAfterHalt(4)).toBeCloseTo(paceAfterHalt(16), 5);
});
