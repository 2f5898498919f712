import { expect, test } from "vitest";
import {
  type ArrowTiming,
  arrowRemainingMs,
  capturePositionArrowState,
  restorePositionArrowState,
} from "./position-arrow-logic";

test("an arrow captured live goes on in a replay at the replay's speed", () => {
  const latest = new Map([[7, { pos: 3, posText: "3", posClass: "pos" }]]);
  const timings = new Map<number, ArrowTiming>([
    [7, { direction: "down", remainingMs: 2900, anchorAt: 1000, speed: 1 }],
    [8, { direction: "up", remainingMs: 2900, anchorAt: -5000, speed: 1 }],
  ]);
  const captured = capturePositionArrowState(new Map([[7, 2]]), timings, latest, 2900);
  expect(captured).toEqual({
    previousPositions: [[7, 2]],
    active: [{ carIdx: 7, direction: "down", remainingMs: 1000, latest: latest.get(7) }],
  });

  const remainingAfter500 = (clock: { paused?: boolean; speed?: number } | null) => {
    const restored = restorePositionArrowState(JSON.parse(JSON.stringify(captured)), 0, clock);
    expect([restored.previousPositions.get(7), restored.latest.get(7)?.posText]).toEqual([2, "3"]);
    return arrowRemainingMs(restored.timings.get(7)!, 500);
  };
  expect(remainingAfter500({ paused: false, speed: 2 })).toBe(0);
  expect(remainingAfter500({ paused: true, speed: 1 })).toBe(1000);
  expect(remainingAfter500({ speed: 0 })).toBe(1000);
  expect(remainingAfter500(null)).toBe(500);
});

test("a damaged stored state restores what is sound", () => {
  const stored = {
    previousPositions: [
      [1, 2],
      ["x", 3],
    ],
    active: [
      { carIdx: 1, remainingMs: 0 },
      { carIdx: null, remainingMs: 5 },
      { carIdx: 4, remainingMs: 5 },
    ],
  } as never;
  const restored = restorePositionArrowState(stored, 0);
  expect([...restored.previousPositions]).toEqual([[1, 2]]);
  expect([...restored.timings]).toEqual([[4, { direction: "up", remainingMs: 5, anchorAt: 0, speed: 1 }]]);
  expect(restorePositionArrowState(undefined, 0).timings.size).toBe(0);
});
