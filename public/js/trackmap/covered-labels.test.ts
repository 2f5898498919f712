import { expect, test } from "vitest";
import { leaveOutCovered, type PlacedLabel } from "./covered-labels";

const labelAt = (left: number): PlacedLabel => ({
  left,
  top: 0,
  width: 20,
  height: 13,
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
