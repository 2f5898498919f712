import { expect, test } from "vitest";
import { movedTo, normalizedOrder } from "./overlay-order";

const labels = { a: "A", b: "B", c: "C", d: "D" };

test.each<[string, unknown, string]>([
  ["items from before an update are left out, new ones come last", ["d", "gone", "b"], "dbac"],
  ["an item that is named twice stands at its first place", ["c", "a", "c"], "cabd"],
  ["inherited names are no items", ["constructor", "b"], "bacd"],
  ["no list at all", { 0: "d" }, "abcd"],
])("order: %s", (_, stored, shown) => {
  expect(normalizedOrder(stored, labels).join("")).toBe(shown);
});

test.each<[string, string, string, string | undefined]>([
  ["down, behind its target", "a", "c", "bcad"],
  ["up, before its target", "d", "b", "adbc"],
  ["onto itself", "b", "b", undefined],
  ["a row of another list", "standings", "b", undefined],
])("a dropped row: %s", (_, dragged, target, order) => {
  expect(movedTo(["a", "b", "c", "d"], dragged, target)?.join("")).toBe(order);
});
