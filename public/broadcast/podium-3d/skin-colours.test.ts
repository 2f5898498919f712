import { expect, test } from "vitest";
import { withVisibleSuit } from "./skin-colours";

test.each([
  ["beige", "#c89070", "#ffffff"],
  ["brown", "#7b4d33", "#ffffff"],
  ["pale pink", "#f4b8c8", "#ffffff"],
  ["bright orange", "#e07b39", "#e07b39"],
  ["yellow", "#ffd400", "#ffd400"],
  ["red", "#b51422", "#b51422"],
  ["light grey", "#d9d4ca", "#d9d4ca"],
])("the suit of a driver in %s isn't of the colour of skin", (_, color, worn) => {
  expect(withVisibleSuit({ color, accent: "#ffffff", trim: "#111111" }).color).toBe(worn);
});
