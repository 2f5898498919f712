import { expect, test } from "vitest";
import { revealPolygon, stateAt } from "./podium-timeline";

test.each([
  ["hidden at first", 0, false, { opacity: 0, visible: false }],
  ["on its way", 0.2, false, { opacity: 0.5, opening: 1 - (0.42 / 0.52) ** 2, ink: 0 }],
  ["settled", 1, false, { opacity: 1, opening: 1, ink: 1, tint: 0, dots: 0 }],
  ["leaving", 7.7, false, { opacity: 0.5 }],
  ["gone", 7.8, false, { visible: false }],
  ["the anthem's, not yet", 11.5, true, { visible: false }],
  ["the anthem's, for as long as it likes", 99, true, { opacity: 1, opening: 1, visible: true }],
])("a card is %s", (_, time, anthem, state) => {
  const shown = stateAt(time, anthem);
  for (const [key, value] of Object.entries(state)) {
    expect(Number(shown[key as keyof typeof shown]), key).toBeCloseTo(Number(value), 9);
  }
});

test("a card opens from a slit through its middle", () => {
  expect(revealPolygon(337, 83, 0)).toBe("polygon(210px 0px, 210px 0px, 127px 83px, 127px 83px)");
  expect(revealPolygon(337, 83, 1)).toBe("polygon(0px 0px, 337px 0px, 337px 83px, 0px 83px)");
});
