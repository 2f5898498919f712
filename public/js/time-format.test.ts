import { expect, test } from "vitest";
import { differenceShown, truncatedClock, truncatedFixed, truncateScaled } from "./time-format";

test.each<[string, unknown, number, string]>([
  ["cut, not rounded", 1.239, 2, "1.23"],
  ["cut toward zero", -1.239, 2, "-1.23"],
  ["filled with zeros", 5, 3, "5.000"],
  ["below zero, though no digit shows it", -0.0004, 3, "-0.000"],
  ["a binary fraction keeps its thousandth", 1.005, 3, "1.005"],
  ["no decimals", 7.9, 0, "7"],
  ["a time sent as text", "83.2", 1, "83.2"],
  ["no number", "fast", 3, ""],
  ["no time", null, 3, ""],
  ["endless", Number.POSITIVE_INFINITY, 3, ""],
])("fixed decimals: %s", (_, value, digits, shown) => {
  expect(truncatedFixed(value, digits)).toBe(shown);
});

test.each<[string, number, number, string]>([
  ["minutes", 65.4321, 3, "1:05.432"],
  ["below zero", -65.4321, 3, "-1:05.432"],
  ["under a minute", 5.1239, 3, "0:05.123"],
  ["never a full minute too early", 59.9999, 3, "0:59.999"],
  ["90.8 s keeps its last thousandth", 90.8, 3, "1:30.800"],
  ["so does the simulator's single-precision value", Math.fround(90.799), 3, "1:30.799"],
  ["a hair under the minute is the minute", 59.9999999, 3, "1:00.000"],
  ["no hours", 3600, 3, "60:00.000"],
  ["no decimals", 75, 0, "1:15"],
  ["one decimal", 61.05, 1, "1:01.0"],
])("clock: %s", (_, seconds, digits, shown) => {
  expect(truncatedClock(seconds, digits)).toBe(shown);
});

test("a clock may leave out its minutes while there are none", () => {
  expect(truncatedClock(5.1239, 3, { omitZeroMinutes: true })).toBe("5.123");
  expect(truncatedClock(65.1, 1, { omitZeroMinutes: true })).toBe("1:05.1");
});

test("scaled numbers are cut toward zero, and null when there is none", () => {
  expect(truncateScaled(-1.239, 2)).toBe(-1.23);
  expect(truncateScaled(90.8, 3)).toBe(90.8);
  expect(truncateScaled(Number.NaN)).toBeNull();
});

test("a gap is what lies between the two times on screen", () => {
  const shown = (time: number, other: number) => truncatedFixed(differenceShown(time, other), 3);
  expect(shown(84.1602, 84.1585)).toBe("0.002");
  expect(shown(83.1309, 84.4031)).toBe("-1.273");
  expect(differenceShown(84.1589, 84.1583)).toBeGreaterThan(0);
});
