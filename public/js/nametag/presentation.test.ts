import { expect, test } from "vitest";
import type { ReplayedClip } from "../../../contract/feed";
import {
  captureNameTagPresentation,
  highlightPairCars,
  highlightWindowPresentation,
  nameTagPlaybackNeedsFrame,
  nameTagPlaybackVisual,
  normalizeNameTagPresentation,
} from "./presentation";

/** "showing 1200" for short. */
const brief = (shown: { phase: string; elapsedMs: number } | null) =>
  shown && `${shown.phase} ${Math.round(shown.elapsedMs)}`;

test.each<[string, unknown, unknown]>([
  ["an exit", { phase: "hiding", elapsedMs: 200, carIdx: 3 }, [3, "hiding", false, 200]],
  ["an exit that is over", { phase: "hiding", elapsedMs: 400, carIdx: 3 }, [3, "hidden", false, 0]],
  ["only that it shows", { visible: true }, [-1, "showing", true, 0]],
  ["an unknown phase", { phase: "entering", visible: false, elapsedMs: 50 }, [-1, "hidden", false, 0]],
  ["no record", "showing", undefined],
])("a stored state is read: %s", (_, stored, expected) => {
  const shown = normalizeNameTagPresentation(stored);
  expect(shown && [shown.carIdx, shown.phase, shown.visible, shown.elapsedMs]).toEqual(expected ?? null);
});

test.each<[object, number, string]>([
  [{ carIdx: 4, phase: "showing", shownAt: 1000 }, 2500, "showing 1500"],
  [{ phase: "hiding", shownAt: 500, hiddenAt: 1000 }, 1200, "hiding 200"],
  [{ phase: "hiding", shownAt: 500, hiddenAt: 1000 }, 1400, "hidden 0"],
  [{ phase: "gone" }, 1400, "hidden 0"],
])("%o is captured at %i as %s", (state, now, expected) => {
  expect(brief(captureNameTagPresentation(state, now))).toBe(expected);
});

const running = { paused: false, speed: 1 };
test.each<[string, object, object, number, string, boolean]>([
  ["entering", { phase: "showing", elapsedMs: 840 }, running, 100, "showing 940", true],
  ["it has entered", { phase: "showing", elapsedMs: 900 }, running, 100, "showing 1000", false],
  ["no frame came", { phase: "showing", elapsedMs: 0 }, { speed: 2 }, 400, "showing 500", false],
  ["paused", { phase: "showing", elapsedMs: 300 }, { paused: true, speed: 1 }, 400, "showing 300", false],
  ["leaving", { phase: "hiding", elapsedMs: 100 }, { speed: 2 }, 100, "hiding 300", true],
  ["it has left", { phase: "hiding", elapsedMs: 300 }, running, 100, "hidden 0", false],
])("a replayed card runs on by itself: %s", (_, stored, clock, passedMs, expected, needsFrame) => {
  const visual = nameTagPlaybackVisual(stored, clock, passedMs);
  expect(brief(visual)).toBe(expected);
  expect(nameTagPlaybackNeedsFrame(visual, clock)).toBe(needsFrame);
});

const pair = { cars: [3, 8], startTime: 200 };
test.each<[string, ReplayedClip, number, string | null]>([
  ["before its window", { window: [100, 106] }, 99, "hidden 0"],
  ["within", { window: [100, 106] }, 103, "showing 3000"],
  ["leaving", { window: [100, 106] }, 106.2, "hiding 200"],
  ["gone, whatever fractions make of the time", { window: [100, 106] }, 106.35, "hidden 0"],
  ["up since the clip before", { ...pair, continuesFrom: true }, 200, "showing 10000"],
  ["which ends here", { ...pair, continuesFrom: true }, 206.1, "hiding 100"],
  ["staying for the next clip", { ...pair, continuesFrom: true, continuesInto: true }, 290, "showing 100000"],
  ["a clip that leaves it to the camera", { startTime: 200 }, 204, null],
])("a highlight clip places the card: %s", (_, clip, time, expected) => {
  expect(brief(highlightWindowPresentation(clip, time, 3))).toBe(expected);
});

test("an overtake has two different cars", () => {
  const lists = [[3, 8], [3, 3], [3], [3, "x"], [3, null], undefined];
  const pairs = lists.map((cars) => highlightPairCars({ cars } as ReplayedClip));
  expect(pairs).toEqual([[3, 8], null, null, null, null, null]);
});
