import { expect, test } from "vitest";
import { type PathRow, smoothPath } from "./smooth-path";

const rows: PathRow[] = [
  { t: 0, values: [-132, 5], speed: [0, 0] },
  { t: 1.8, values: [-73, 5] },
  { t: 4.5, values: [71, -2] },
  { t: 8.1, values: [264, 1] },
  { t: 11.5, values: [349, 1], speed: [0, 0] },
];

test("a path meets every row exactly, rests beyond its ends and never turns back on the way", () => {
  const path = smoothPath(rows);
  for (const { t, values } of rows) expect(path(t)).toEqual(values.map((each) => expect.closeTo(each, 9)));
  expect(path(-1)).toEqual(path(0));
  expect(path(99)).toEqual(path(11.5));
  const headings = Array.from({ length: 1151 }, (_, i) => path(i / 100)[0]!);
  expect(headings).toEqual(headings.toSorted((one, other) => one - other));
});

test("neither place nor speed jumps, and a camera that is told to rest does", () => {
  const path = smoothPath(rows);
  const step = 1e-4;
  const speedAt = (t: number) => (path(t + step)[0]! - path(t)[0]!) / step;
  for (const { t } of rows) expect(Math.abs(speedAt(t) - speedAt(t - step))).toBeLessThan(0.1);
  expect(Math.abs(speedAt(0))).toBeLessThan(0.1);
});
