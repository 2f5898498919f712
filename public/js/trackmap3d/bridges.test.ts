import { Shape, Vector2 } from "three";
import { expect, test } from "vitest";
import { bridgeOver } from "./bridges";
import { buildTrack } from "./track";

/** Two straights and two half circles. Its start line lies on the upper straight. */
const track = buildTrack(
  { path: "M300 100L100 100A100 100 0 0 0 100 300L300 300A100 100 0 0 0 300 100Z" },
  { label: "OVAL", lengthM: 2000, widthM: 14 },
);
const courses = ([-1, 1] as const).map((side) => ({
  side,
  barrier: new Float64Array(track.n).fill(side > 0 ? 30 : 14),
  runOff: new Float64Array(track.n),
  isWall: new Uint8Array(track.n),
}));

/** A band around a place on the upper straight: so long across the road, and so long along it. */
const band = (across: number, along: number, aside = 0) => {
  const { x, z } = track.point(150, aside);
  const corners = [
    [-along, -across],
    [along, -across],
    [along, across],
    [-along, across],
  ] as const;
  return new Shape(corners.map(([right, up]) => new Vector2(x + right / 2, -z + up / 2)));
};

test.each<[string, Shape, number[], [number, number] | undefined]>([
  ["stands behind the barriers, however short it was drawn", band(28, 5), [], [15.6, 31.6]],
  ["leads over the pit lane too", band(28, 5), [-14, -20], [29, 31.6]],
  ["carries the road itself", band(5, 60), [], undefined],
  ["crosses something else", band(28, 5, 60), [], undefined],
])("a bridge %s", (_, footprint, pitLane, ends) => {
  const pitMarks = pitLane.map((aside) => track.point(150, aside));
  const bridge = bridgeOver(track, footprint, courses, pitMarks);
  const reach = bridge && [-bridge.from, bridge.to].sort((one, other) => one - other);
  if (!ends) expect(reach).toBeUndefined();
  else for (const [i, end] of ends.entries()) expect(Math.abs(reach![i]! - end)).toBeLessThan(1.1);
});
