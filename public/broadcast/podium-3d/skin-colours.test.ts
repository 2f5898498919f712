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

test("a driver's suit isn't of the colour of skin, and orange stays orange", () => {
  const colours = { accent: "#ffffff", trim: "#111111" };
  expect(withVisibleSuit({ color: "#c89070", ...colours }).color).toBe("#ffffff");
  expect(withVisibleSuit({ color: "#e07b39", ...colours }).color).toBe("#e07b39");
});
