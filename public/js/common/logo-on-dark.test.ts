import { expect, test } from "vitest";
import { hasDarkShapes } from "./logo-on-dark";

const BLACK = [12, 12, 14, 255];
const RED = [214, 20, 30, 255];
const WHITE = [250, 250, 250, 255];
const NOTHING = [0, 0, 0, 0];

test.each<[string, number[][], boolean]>([
  ["black letters", [BLACK, NOTHING, BLACK, NOTHING], true],
  ["a red sign with black letters below it", [RED, RED, RED, BLACK, NOTHING], true],
  ["white letters", [WHITE, NOTHING, WHITE, NOTHING], false],
  ["white letters on a black ground of their own", [BLACK, BLACK, WHITE, BLACK], false],
  ["a thin shadow below red letters", [...Array(19).fill(RED), BLACK, NOTHING, NOTHING], false],
])("on dark: %s", (_, pixels, isLost) => {
  expect(hasDarkShapes(new Uint8ClampedArray(pixels.flat()))).toBe(isLost);
});
