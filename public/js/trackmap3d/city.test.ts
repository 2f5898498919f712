import { Shape, Vector2 } from "three";
import { expect, test } from "vitest";
import { withoutOverlaps } from "./city";

const house = (left: number, bottom: number, width: number, depth: number) => ({
  footprint: new Shape(
    [
      [left, bottom],
      [left + width, bottom],
      [left + width, bottom + depth],
      [left, bottom + depth],
    ].map(([x, y]) => new Vector2(x, y)),
  ),
  heightM: 8,
});

test.each([
  ["side by side", house(21, 0, 20, 10), 2],
  ["one corner in the other", house(15, 5, 20, 10), 1],
  ["across each other, with no corner in the other", house(8, -10, 4, 30), 1],
  ["one within the other", house(5, 2, 5, 5), 1],
])("houses %s", (_, other, left) => {
  expect(withoutOverlaps([house(0, 0, 20, 10), other])).toHaveLength(left);
});
