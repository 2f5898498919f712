import { expect, test } from "vitest";
import { bubbleMotion } from "./bubbles";
import { screenState } from "./screen-timeline";

const gone = { titleAlpha: 1, celebrate: 0, history: 0, names: 0 };
test.each([
  ["nothing yet", 0, { titleY: 430, titleSize: 76, titleAlpha: 0, celebrate: 0, history: 0, names: 0 }],
  ["the first line", 1.6, { ...gone, titleY: 112, titleSize: 55, celebrate: 1 }],
  ["the second line", 3, { ...gone, history: 1 }],
  ["a pause before the names", 3.7, gone],
  ["the names", 4.49, { ...gone, names: 1 }],
])("the television shows %s after %d s", (_, time, state) => {
  const shown = screenState(time);
  for (const [key, value] of Object.entries(state)) {
    expect(shown[key as keyof typeof shown], key).toBeCloseTo(value, 9);
  }
});

test("a bubble rises faster and faster, and bursts", () => {
  const bubble = { x: 0, y: 0, birth: 0.5, life: 0.4, speed: 50, radius: 2, drift: 0, phase: 0 };
  expect(bubbleMotion(bubble, 0.49)).toBeUndefined();
  expect(bubbleMotion(bubble, 0.5)?.alpha).toBe(0);
  expect(bubbleMotion(bubble, 0.7)?.y).toBeCloseTo(-11.2, 9);
  expect(bubbleMotion(bubble, 0.91)).toBeUndefined();
});
