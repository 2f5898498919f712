import { expect, test } from "vitest";
import {
  indexPitStopPresentation,
  PIT_CARD_ENTER_MS,
  pitStopAnimationState,
  pitStopPhaseElapsed,
  pitStopTimerSeconds,
} from "./pitstop-presentation";

const LIVE = { paused: false, speed: 1 };
const DOUBLE = { paused: false, speed: 2 };
const PAUSED = { paused: true, speed: 1 };

test.each<[string, Parameters<typeof pitStopPhaseElapsed>, number]>([
  ["none has run", [null, 5000], 0],
  [
    "live as long as it takes",
    [{ elapsedMs: 0, anchorAt: 1000, clock: LIVE, playback: false }, 11_000],
    10_000,
  ],
  ["replayed for half a second", [{ elapsedMs: 100, anchorAt: 0, clock: DOUBLE, playback: true }, 1000], 600],
  ["not while paused", [{ elapsedMs: 100, anchorAt: 0, clock: PAUSED, playback: true }, 1000], 100],
])("a pit card's coming or leaving runs on: %s", (_, given, elapsedMs) => {
  expect(pitStopPhaseElapsed(...given)).toBe(elapsedMs);
});

test("a motion that is past its end has nothing left, and a paused one never ends", () => {
  expect(pitStopAnimationState(900, PIT_CARD_ENTER_MS)).toMatchObject({ elapsedMs: 700, remainingMs: 0 });
  expect(pitStopAnimationState(-50, PIT_CARD_ENTER_MS, PAUSED)).toMatchObject({
    elapsedMs: 0,
    wallDelayMs: Number.POSITIVE_INFINITY,
  });
});

test.each<[string, Parameters<typeof pitStopTimerSeconds>, number]>([
  ["live", [12.34, 1000], 12.54],
  ["in a replay", [12.34, 1000, { playback: true, clock: LIVE }], 12.84],
  ["while paused", [12.34, 1000, { playback: true, clock: PAUSED }], 12.34],
  ["from nothing", [-3, 1000], 0.2],
])("the clock in the pit lane runs on %s", (_, given, seconds) => {
  expect(pitStopTimerSeconds(...given)).toBeCloseTo(seconds, 6);
});

test("what was noted of the cards is found by place and by id, without those that have none", () => {
  const standing = { slot: "1", id: "7-1", elapsedMs: 3000 };
  const leaving = { card: { id: "9-2" }, elapsedMs: 100 };
  const state = { active: [standing, { id: "8-1" }], departures: [leaving, { card: {} }] } as never;
  const { active, departures } = indexPitStopPresentation(state);
  expect([[...active], [...departures]]).toEqual([[[1, standing]], [["9-2", leaving]]]);
  expect(indexPitStopPresentation(null).active.size).toBe(0);
});
