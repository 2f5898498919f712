import { expect, test } from "vitest";
import { CAMERA_SHOTS } from "../podium-3d/scene";
import { cameraAt } from "./camera";
import { type SegmentFrame, sequenceAt } from "./timeline";

test.each<[string, number, boolean, Partial<SegmentFrame>]>([
  ["before the beginning", -5, false, { index: 0, localTime: 0, tagVisible: false }],
  ["no moment at all", Number.NaN, false, { index: 0, localTime: 0 }],
  ["the pen writes for as long as its segment lasts", 7, false, { index: 1, sceneTime: 2.42 }],
  ["the cards arrive", 18.5, false, { index: 3, tagTime: 0.5, tagVisible: true }],
  ["they stay", 30, false, { tagTime: 1, tagOpacity: 1 }],
  ["they leave", 57.85, false, { tagTime: 7.7, tagOpacity: 1 }],
  ["with an anthem they fade at the end", 57.85, true, { tagTime: 39.85, tagOpacity: 0.5 }],
  ["after the end", 99, false, { index: 6, localTime: 8, tagVisible: false }],
])("%s", (_, time, anthem, expected) => {
  const frame = sequenceAt(time, anthem);
  for (const [key, value] of Object.entries(expected))
    expect(Number(frame[key as keyof SegmentFrame]), key).toBeCloseTo(Number(value), 6);
});

test("the camera travels through its segment, and doesn't jump at its ends", () => {
  const xAt = (seconds: number) => cameraAt("crowd", seconds, 8).position[0];
  expect([0, 4, 8, 9].map(xAt)).toEqual([-3, -2.4, -1.8, -1.8].map((x) => expect.closeTo(x, 6)));
  expect(cameraAt("crowd", 0, 8)).toEqual(CAMERA_SHOTS.crowd);
});
