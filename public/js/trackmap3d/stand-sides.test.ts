import { expect, test } from "vitest";
import { standSides } from "./stand-sides";
import type { GroundPoint } from "./track";

type Places = readonly (readonly [x: number, z: number])[];
const ring = (places: Places): GroundPoint[] => places.map(([x, z]) => ({ x, z }));

/** Its lower straight runs along z = 0. */
const lap = ring([
  [-300, 0],
  [300, 0],
  [300, -200],
  [-300, -200],
]);
/** Goes straight on where the lap turns off. */
const oldStraight = ring([
  [300, -5],
  [700, -5],
  [700, 5],
  [300, 5],
]);
const pitMarks = Array.from({ length: 30 }, (_, i) => ({ x: 8 * i - 290, z: 15 }));
const block = (x: number, z: number, length: number, depth: number): Places => [
  [x, z],
  [x + length, z],
  [x + length, z + depth],
  [x, z + depth],
];

test.each<[string, Places, GroundPoint | undefined]>([
  ["a short block beside the road", block(100, 20, 60, 13), { x: 100, z: 20 }],
  ["one as deep as half its length", block(100, 20, 90, 44), { x: 100, z: 20 }],
  ["the end of its row, where the lap has turned off", block(420, 20, 90, 30), { x: 420, z: 20 }],
  [
    "a bent one, with more corners behind than in front",
    [
      [100, 20],
      [190, 20],
      [194, 50],
      [160, 54],
      [130, 54],
      [96, 50],
    ],
    { x: 100, z: 20 },
  ],
  [
    "one whose front runs back on itself for a step",
    [
      [100, 20],
      [150, 20],
      [147, 20],
      [190, 20],
      [190, 50],
      [100, 50],
    ],
    { x: 100, z: 20 },
  ],
  ["garages behind the pit lane", block(-200, 30, 60, 14), undefined],
  ["a house that turns its short side to the road", block(100, 20, 14, 60), undefined],
  ["a hall far from every road", block(100, 120, 60, 14), undefined],
])("people sit at the front: %s", (_, outline, rightEnd) => {
  const sides = standSides(ring(outline), { lap, unusedRoads: [oldStraight], pitMarks });
  // Whoever looks at them from this road has smaller x to the right.
  expect(sides?.front.at(-1)).toEqual(rightEnd);
  expect(sides?.back.length).toBe(sides?.front.length);
});
