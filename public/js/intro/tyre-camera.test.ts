import { expect, test } from "vitest";
import { tyreView, wheelX } from "./tyre-camera";

const HD = 16 / 9;

test.each<[string, number, { first: number; diveTo: number; distance: number }]>([
  [
    "one stands in the middle, and no nearer than the others would",
    1,
    { first: 0, diveTo: 0, distance: 8.268 },
  ],
  ["of two, the camera ends in the second", 2, { first: -1.35, diveTo: 1.35, distance: 8.268 }],
  ["four take the camera back", 4, { first: -4.05, diveTo: 1.35, distance: 10.018 }],
])("a row of tyres: %s", (_, count, { first, diveTo, distance }) => {
  expect(wheelX(0, count)).toBeCloseTo(first);
  const at = (ms: number) => tyreView(ms, count, HD);
  expect(at(0).position[0]).toBeCloseTo(first + 0.93);
  const [x, y, z] = at(7000).position;
  expect([x, y]).toEqual([0, 2.775]);
  expect(z).toBeCloseTo(distance, 3);
  expect(at(13_700).position[0]).toBeCloseTo(diveTo);
  expect(at(13_700).target[0]).toBeCloseTo(diveTo);
});
