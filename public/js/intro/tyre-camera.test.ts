import { expect, test } from "vitest";
import { namesShown, overviewDistance, tyreView, wheelX } from "./tyre-camera";

const HD = 16 / 9;

test.each<[string, number, { first: number; diveTo: number; distance: number }]>([
  [
    "one stands in the middle, and no nearer than the others would",
    1,
    { first: 0, diveTo: 0, distance: 8.268 },
  ],
  ["of two, the camera ends in the second", 2, { first: -1.35, diveTo: 1.35, distance: 8.268 }],
  ["four take the camera back", 4, { first: -4.05, diveTo: 1.35, distance: 10.02 }],
])("a row of tyres: %s", (_, count, { first, diveTo, distance }) => {
  expect(wheelX(0, count)).toBeCloseTo(first);
  expect(overviewDistance(count, HD)).toBeCloseTo(distance, 1);
  expect(tyreView(0, count, HD).position[0]).toBeCloseTo(first + 0.93);
  // The only one has no close-up, and the camera is farthest from it in between.
  const [x, , z] = tyreView(count === 1 ? 7000 : 10_000, count, HD).position;
  expect(Math.hypot(x, z)).toBeCloseTo(distance, 1);
  expect(tyreView(13_700, count, HD).position[0]).toBeCloseTo(diveTo);
});

test("each of three has a close-up with its own name, before all stand there together", () => {
  const names = (ms: number) => namesShown(ms, 3).map(Math.round);
  expect([4300, 6000, 7500, 9500].map(names)).toEqual([
    [1, 0, 0],
    [0, 1, 0],
    [0, 0, 1],
    [1, 1, 1],
  ]);
  for (const [i, ms] of [4300, 6000, 7500].entries()) {
    expect(tyreView(ms, 3, HD).target[0]).toBeCloseTo(wheelX(i, 3), 1);
  }
});
