import { expect, test } from "vitest";
import { area } from "./plane-shapes";
import { chainDashes } from "./terrain-layers";
import type { PlanePoint } from "./track-layout";

test("the dashes of a pit lane become one line from end to end, in whatever order they are drawn", () => {
  const lane: PlanePoint[] = [
    [0, 0],
    [10, 1],
    [20, 3],
    [30, 8],
    [38, 16],
  ];
  const drawn = [2, 0, 4, 1, 3].map((i) => lane[i]!);
  const chain = chainDashes(drawn);
  expect(chain[0]![0] < chain[1]![0] ? chain : chain.toReversed()).toEqual(lane);
  expect(chainDashes([])).toEqual([]);
});

test("an area tells which way round its ring runs", () => {
  const ring: PlanePoint[] = [
    [0, 0],
    [4, 0],
    [4, 3],
    [0, 3],
  ];
  expect([area(ring), area(ring.toReversed())]).toEqual([12, -12]);
});
