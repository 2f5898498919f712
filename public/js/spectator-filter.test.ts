import { expect, test } from "vitest";
import { hidesSpectator, isSpectatorFlag } from "./spectator-filter";

test("a spectator flag may be a boolean, a number or a text", () => {
  expect([true, 1, "1", "TRUE", "true"].map(isSpectatorFlag)).toEqual([true, true, true, true, true]);
  expect([false, 0, "0", "yes", null, undefined].map(isSpectatorFlag)).not.toContain(true);
});

test("only spectators are hidden, and only while they are not asked for", () => {
  expect(hidesSpectator({ isSpectator: true })).toBe(true);
  expect(hidesSpectator({ isSpectator: true }, true)).toBe(false);
  expect(hidesSpectator({ isSpectator: false })).toBe(false);
  expect(hidesSpectator(undefined)).toBe(false);
});
