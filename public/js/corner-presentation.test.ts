import { expect, test } from "vitest";
import {
  advanceCornerPresentation,
  captureCornerPresentation,
  cornerAnimationElapsedMs,
  cornerPlaybackElapsedMs,
  normalizeCornerPresentation,
} from "./corner-presentation";

const shown = (phase: unknown, currentLabel: unknown, targetLabel: unknown, transitionRemainingMs = 0) => ({
  phase,
  currentLabel,
  targetLabel,
  transitionRemainingMs,
});
const HIDDEN = shown("hidden", null, null);

test.each<[string, unknown, unknown]>([
  ["opens no longer than it takes", shown("entering", 12, "", 1000), shown("entering", "12", "12", 450)],
  ["closes no longer than it takes", shown("exiting", "3", null, 1000), shown("exiting", "3", null, 355)],
  ["stands with the label that it has", shown("stable", null, "7", 90), shown("stable", "7", "7")],
  ["without a label it is hidden", shown("stable", null, ""), HIDDEN],
  ["hidden it has none", shown("hidden", "3", "4", 20), HIDDEN],
  ["nothing can open", shown("entering", null, null, 20), null],
  ["nothing can close", shown("exiting", null, "4", 20), null],
  ["an unknown phase", shown("blinking", "3", "3"), null],
  ["no record", undefined, null],
])("a stored corner: %s", (_, stored, read) => expect(normalizeCornerPresentation(stored)).toEqual(read));

test.each([
  [
    "a label closes, the next one opens and stands",
    shown("exiting", "3", "4", 100),
    600,
    shown("stable", "4", "4"),
  ],
  ["still closing", shown("exiting", "3", "4", 100), 50, shown("exiting", "3", "4", 50)],
  ["the next one opens", shown("exiting", "3", "4", 100), 200, shown("entering", "4", "4", 350)],
  ["closed, and nothing follows", shown("exiting", "3", null, 100), 200, HIDDEN],
  ["a standing label stays", shown("stable", "3", "3"), 5000, shown("stable", "3", "3")],
])("%s", (_, before, elapsedMs, after) =>
  expect(advanceCornerPresentation(before, elapsedMs)).toEqual(after),
);

test("the page's state is noted with the time that its motion has left", () => {
  const state = { currentLabel: "3", targetLabel: "3", transitionStartedAt: 1000, transitionDurationMs: 450 };
  const opening = captureCornerPresentation({ ...state, phase: "entering" }, 1100);
  expect(opening).toEqual(shown("entering", "3", "3", 350));
  expect(cornerAnimationElapsedMs(opening)).toBe(100);
  const closed = captureCornerPresentation({ ...state, phase: "exiting", transitionDurationMs: 355 }, 1400);
  expect(closed).toEqual(shown("exiting", "3", "3", 0));
  expect(captureCornerPresentation()).toEqual(HIDDEN);
});

test("a replay moves it on for a moment only", () => {
  expect(cornerPlaybackElapsedMs({ paused: false, speed: 4 }, 100)).toBe(300);
  expect(cornerPlaybackElapsedMs({ paused: false, speed: 0.5 }, 100)).toBe(50);
  expect(cornerPlaybackElapsedMs({ paused: true, speed: 1 }, 100)).toBe(0);
});
