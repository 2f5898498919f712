import { expect, test } from "vitest";
import { overviewDistance, tyreView, wheelX } from "./tyre-camera";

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
  expect(tyreView(7000, count, HD).position[2]).toBeCloseTo(distance, 1);
  expect(tyreView(13_700, count, HD).position[0]).toBeCloseTo(diveTo);
});
