import { expect, test } from "vitest";
import { createWriting, sampleWriting, type Writing } from "./handwriting";

const strokesOf = ({ segments }: Writing) => segments.filter(({ penDown }) => !penDown).length + 1;

test.each([
  ["an everyday name", "Tiago"],
  ["the longest of the field", "Maximilian-Alexander"],
  ["two letters", "Bo"],
  ["one letter with its accent", "Ó"],
  ["letters that no accent makes", "Łukasz Ødegård"],
  ["a name that this hand can't write", "健太"],
  ["accents without a letter", "´ й"],
  ["nothing at all", "  "],
])("%s stays on the glass that the camera sees", (_, name) => {
  const { total, segments } = createWriting(name);
  expect(total).toBeGreaterThan(0);
  // The hand comes down onto the first letter and leaves from the last one.
  expect([segments[0]!.penDown, segments.at(-1)!.penDown]).toEqual([true, true]);
  for (const { x, y } of segments.flatMap(({ a, b }) => [a, b])) {
    expect(x).toBeGreaterThanOrEqual(110 - 1e-6);
    expect(x).toBeLessThanOrEqual(860 + 1e-6);
    expect(y).toBeGreaterThan(17);
    expect(y).toBeLessThan(321);
  }
});

test.each([
  ["joined letters are one stroke", "ana", 1],
  ["a dot is a stroke of its own", "ina", 3],
  ["an accent takes the dot's place", "ína", 3],
  ["Dvořák has a caron and an acute", "Dvořák", strokesOf(createWriting("Dvorak")) + 4],
])("%s", (_, name, strokes) => {
  expect(strokesOf(createWriting(name))).toBe(strokes);
});

test("the pen is where the ink ends, at any moment", () => {
  const writing = createWriting("Léa");
  for (const { a, b, start, end } of writing.segments) {
    const { x, y } = sampleWriting(writing, (start + end) / 2 / writing.total);
    expect(x).toBeCloseTo((a.x + b.x) / 2);
    expect(y).toBeCloseTo((a.y + b.y) / 2);
  }
});
