import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { projectPoint } from "../intro/plane";
import type { PlanePoint } from "../intro/track-layout";
import { tileAsides } from "./plaques";
import { sampleCamera } from "./timeline";

const camera = JSON.parse(readFileSync("public/broadcast/intro-3/assets/camera.json", "utf8"));
const SMALLEST_TILE = 28;

test.each<[string, PlanePoint[]]>([
  ["a chicane", [0, 1, 2].map((i) => [700 + 9 * i, 300 + 4 * i])],
  ["two corners in one place", [0, 1].map(() => [700, 300])],
  ["a lap of forty", Array.from({ length: 40 }, (_, i) => [500 + 14 * i, 420 + 30 * Math.sin(i / 3)])],
])("corner numbers can all be read: %s", (_, turns) => {
  const asides = tileAsides(turns, camera);
  const view = sampleCamera(camera, 18.5, []);
  const tiles = turns.map(([x, y], i) => {
    const [footX, footY] = projectPoint(view, x, y);
    return [footX + asides[i]![0], footY + asides[i]![1]] as const;
  });
  for (const [i, [x, y]] of tiles.entries()) {
    for (const [otherX, otherY] of tiles.slice(i + 1)) {
      expect(Math.max(Math.abs(x - otherX), Math.abs(y - otherY))).toBeGreaterThan(SMALLEST_TILE);
    }
  }
});

test("a corner that stands alone keeps its place", () => {
  const turns: PlanePoint[] = [
    [500, 300],
    [900, 300],
  ];
  expect(tileAsides(turns, camera)).toEqual([
    [0, 0],
    [0, 0],
  ]);
});
