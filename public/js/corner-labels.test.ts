import { expect, test } from "vitest";
import { normalizeCornerNumberLabels } from "./corner-labels";

const row = (...labels: string[]) => labels.map((label, i) => ({ x: i * 200, y: 0, label }));
const labels = (entries: unknown) => normalizeCornerNumberLabels(entries).map(({ label }) => label);

test("two digits side by side are turn 11, and two apart stay", () => {
  const marks = (x: number, y: number) => [
    { x: 100, y: 100, label: "1" },
    { x, y, label: "1" },
  ];
  expect(normalizeCornerNumberLabels(marks(130, 110))).toEqual([{ x: 115, y: 105, label: "11" }]);
  expect(normalizeCornerNumberLabels(marks(145, 100))).toEqual(marks(145, 100));
  expect(labels([{ label: "1" }, { label: "1" }, null])).toEqual(["1", "1", undefined]);
  expect(normalizeCornerNumberLabels("11")).toEqual([]);
});

test.each<[string, string[], string[]]>([
  ["the eleven beside turn 2 is turn 1", ["11", "2", "3", "4", "11"], ["1", "2", "3", "4", "11"]],
  ["the list goes round", ["2", "3", "4", "11", "5", "11"], ["2", "3", "4", "11", "5", "1"]],
  ["without a turn 2 the last one", ["11", "3", "11"], ["11", "3", "1"]],
  ["a real turn 1 stays alone", ["1", "2", "11", "11"], ["1", "2", "11", "11"]],
])("turn 1 printed as 11: %s", (_, printed, repaired) => {
  expect(labels(row(...printed))).toEqual(repaired);
});

test("turn 1 and a split turn 11 are both found", () => {
  const digits = [
    { x: 900, y: 0, label: "1" },
    { x: 920, y: 0, label: "1" },
  ];
  const printed = [...row("11", "2", "3"), ...digits];
  expect(labels(printed)).toEqual(["1", "2", "3", "11"]);
  expect(printed[0]!.label).toBe("11");
});
