import { expect, test } from "vitest";
import { leaveOutCovered, type PlacedLabel } from "./covered-labels";

const labelAt = (left: number, dotLeft = -100): PlacedLabel => ({
  left,
  top: 0,
  width: 20,
  height: 13,
  dot: { left: dotLeft, top: 10, width: 6, height: 6 },
  isShown: true,
  opacity: 1,
});

test("a label makes way for a more important one, and comes back when there is room again", () => {
  const [camera, other] = [labelAt(0), labelAt(20)];
  const shownAt = (left: number) => {
    other.left = left;
    leaveOutCovered([camera, other], 1000);
    return [camera.opacity, other.opacity];
  };
  expect([20, 19, 25, 26].map(shownAt)).toEqual([
    [1, 1],
    [1, 0],
    [1, 0],
    [1, 1],
  ]);
});

test("a label under a more important car is left out", () => {
  const [camera, other] = [labelAt(0, 27), labelAt(30)];
  leaveOutCovered([camera, other], 1000);
  expect([camera.opacity, other.opacity]).toEqual([1, 0]);
});
