import { expect, test } from "vitest";
import { isLikeSkin, withVisibleSuit } from "./skin-colours";

test.each([
  ["#c89070", true],
  ["#e07b39", true],
  ["#f4b8c8", true],
  ["#7b4d33", true],
  ["#ffd400", false],
  ["#b51422", false],
  ["#d9d4ca", false],
])("a crowd in %s looks naked: %s", (color, naked) => {
  expect(isLikeSkin(color)).toBe(naked);
});

test.each([
  ["brown", "#c89070", "#ffffff"],
  ["pale pink", "#f4b8c8", "#ffffff"],
  ["bright orange", "#e07b39", "#e07b39"],
])("the suit of a driver in %s isn't of the colour of skin", (_, color, worn) => {
  expect(withVisibleSuit({ color, accent: "#ffffff", trim: "#111111" }).color).toBe(worn);
});
