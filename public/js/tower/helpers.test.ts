import { expect, test } from "vitest";
import { fmtGapOther, fmtGapRace, fmtLapTimeSeconds, tyreClass } from "./helpers";
import { isNumericGapText } from "./width-logic";

test.each<[(seconds: unknown) => string, unknown, string]>([
  [fmtGapRace, 9.99, "+9.9"],
  [fmtGapRace, -2.5, "+2.5"],
  [fmtGapRace, 75.36, "+1:15.3"],
  [fmtGapRace, 134217728, ""],
  [fmtGapRace, null, ""],
  [fmtGapOther, 0.3456, "+0.345"],
  [fmtGapOther, 0, "0.000"],
  [fmtGapOther, -0.5, "-0.500"],
  [fmtLapTimeSeconds, 59.9999, "59.999"],
  [fmtLapTimeSeconds, 90.8, "1:30.800"],
  [fmtLapTimeSeconds, 0, ""],
])("%o of %s s reads %o", (format, seconds, text) => {
  expect(format(seconds)).toBe(text);
});

test("gaps made of digits are told from words", () => {
  expect(["+1:02.345", "-0.5", "12", " 1:31.145 "].every(isNumericGapText)).toBe(true);
  expect(["+3 LAPS", "Out", "No Time", "", "1:2", null].some(isNumericGapText)).toBe(false);
});

test("a tyre cell without a known letter has no colour", () => {
  expect([tyreClass("w"), tyreClass(""), tyreClass(3)]).toEqual(["tyre tyre--W", "tyre", "tyre"]);
});
