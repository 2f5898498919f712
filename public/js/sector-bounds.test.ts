import { expect, test } from "vitest";
import { sectorIndex } from "./sector-bounds";

test.each<[unknown, number]>([
  [0, 0],
  [0.3333, 0],
  [1 / 3, 1],
  [0.99, 2],
  [1.2, 2],
  [-0.1, 0],
  ["0.5", -1],
  [Number.NaN, -1],
])("lap share %s lies in sector %s", (lapDistPct, sector) => {
  expect(sectorIndex(lapDistPct)).toBe(sector);
});
