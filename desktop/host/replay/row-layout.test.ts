import { expect, test } from "vitest";
import { MAX_CARS } from "../../../contract/telemetry";
import { layoutOf, MISSING, rowsBetween } from "./row-layout";

const LIGHTS = '["red","green"]';

test("rows of another version are read by what they say, wherever it stands", () => {
  const then = layoutOf(
    ["laps=1", "flags=bits", "gone=1", "time=1000", "lights=text"],
    ["place=1", "gap=1000"],
  );
  const now = layoutOf(
    ["time=10000", "laps=1", "flags=bits", "news=bits", `lights=${LIGHTS}`],
    ["gap=1000", "new=1"],
  );
  const row = new Int32Array(5 + 2 * MAX_CARS).fill(MISSING);
  row.set([12, 0x80000004 | 0, 7, 1500, 1]);
  row.set([1, 2, 3], 5);
  row.set([0, 250], 5 + MAX_CARS);
  const translated = rowsBetween(then, now)(row);
  expect([...translated.subarray(0, 8)]).toEqual([15_000, 12, 0x80000004 | 0, 0, MISSING, 0, 250, MISSING]);
  expect(new Set(translated.subarray(5 + MAX_CARS))).toEqual(new Set([MISSING]));
});
