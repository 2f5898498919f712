import { expect, test } from "vitest";
import { leaveOutCovered, type PlacedLabel } from "./covered-labels";

const FAR_AWAY = { left: -100, top: 0, width: 12, height: 12 };
const labelAt = (left: number, dot = FAR_AWAY): PlacedLabel => ({
  left,
  top: 0,
  width: 20,
  height: 13,
  dot,
  isShown: true,
  freeMs: 0,
  opacity: 1,
});

test("a label makes way for a more important one, and comes back when there is room again", () => {
  const [camera, other] = [labelAt(0), labelAt(20)];
  const shownAt = (left: number) => {
    other.left = left;
    leaveOutCovered([camera, other], 1000);
    return [camera.opacity, other.opacity];
  };
  expect([20, 19, 32, 33].map(shownAt)).toEqual([
    [1, 1],
    [1, 0],
    [1, 0],
    [1, 1],
  ]);
});

test("a car may lie on the edge of a less important label, but not on its text", () => {
  const opacityUnder = (top: number) => {
    const other = labelAt(30);
    leaveOutCovered([labelAt(0, { left: 34, top, width: 16, height: 16 }), other], 1000);
    return other.opacity;
  };
  expect([8, 10].map(opacityUnder)).toEqual([0, 1]);
});

test("a label under passing cars doesn't flash in the gaps between them", () => {
  const [passing, standing] = [labelAt(0), labelAt(0)];
  const opacityAfter = (left: number, ms: number) => {
    passing.left = left;
    leaveOutCovered([passing, standing], ms);
    return standing.opacity;
  };
  const [car, gap] = [0, 60];
  expect(opacityAfter(car, 300)).toBe(0);
  expect([gap, car, gap].map((left) => opacityAfter(left, 300))).toEqual([0, 0, 0]);
  expect(opacityAfter(gap, 300)).toBe(1);
});
