import { expect, test } from "vitest";
import { shadowReach } from "./tyre-badge-artwork";

test.each([
  ["no shadow", "none", 0],
  ["the commas of a colour part no shadows", "rgba(0, 0, 0, 0.4) 0px 2px 6px 1px", 12],
  ["one inside the box does not reach out of it", "rgb(0, 0, 0) 0px 9px 9px 0px inset", 0],
  ["the farthest counts", "rgb(1, 2, 3) 0px 1px 0px 0px, rgb(1, 2, 3) -8px 0px 0px 0px", 8],
])("a badge's picture leaves room for its shadow: %s", (_, shadows, reach) => {
  expect(shadowReach(shadows)).toBe(reach);
});
