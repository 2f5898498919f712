import { describe, expect, test } from "vitest";
import {
  advancePresentationMs,
  animationTimingForPresentation,
  boundedPlaybackElapsedMs,
  type MaybeClock,
  normalizePlaybackClock,
  playbackClockSignature,
  wallDelayForPresentation,
} from "./playback-clock";

const PAUSED = { paused: true, speed: 1 };
const DOUBLE = { paused: false, speed: 2 };
const HALF = { paused: false, speed: 0.5 };

test.each<[string, unknown, object]>([
  ["no speed stands still", { paused: false, speed: 0 }, { paused: true, speed: 0 }],
  ["backwards stands still", { speed: -1 }, { paused: true, speed: 0 }],
  ["speed as text", { speed: "2" }, { paused: false, speed: 2 }],
  ["nothing known", {}, { paused: true, speed: 0 }],
])("clock: %s", (_, clock, normal) => {
  expect(normalizePlaybackClock(clock as MaybeClock)).toEqual(normal);
});

test("the signature changes with pause and speed alone", () => {
  expect(playbackClockSignature(PAUSED)).toBe(playbackClockSignature({ paused: false, speed: 0 }));
  expect(playbackClockSignature(DOUBLE)).not.toBe(playbackClockSignature(HALF));
});

describe("advancing", () => {
  test("a long silence adds half a second at most, live and replayed", () => {
    expect(advancePresentationMs(1000, 5000)).toBe(1500);
    expect(advancePresentationMs(1000, 5000, DOUBLE)).toBe(1500);
    expect(advancePresentationMs(1000, 5000, null, Number.POSITIVE_INFINITY)).toBe(6000);
  });

  test("a replay advances at its own speed and holds while paused", () => {
    expect(advancePresentationMs(1000, 100, DOUBLE)).toBe(1200);
    expect(boundedPlaybackElapsedMs(PAUSED, 5000)).toBe(0);
  });
});

test("the end of a presentation comes later in slow motion and never while paused", () => {
  expect(wallDelayForPresentation(3000)).toBe(3000);
  expect(wallDelayForPresentation(3000, HALF)).toBe(6000);
  expect(wallDelayForPresentation(3000, PAUSED)).toBe(Number.POSITIVE_INFINITY);
});

test.each<[string, number, number, MaybeClock, object]>([
  ["past its end", 7000, 5000, null, { delayMs: -5000, durationMs: 5000, paused: false }],
  ["at double speed", 1000, 5000, DOUBLE, { delayMs: -500, durationMs: 2500, paused: false }],
  ["held", 1000, 5000, PAUSED, { delayMs: -1000, durationMs: 5000, paused: true }],
  ["without length", 0, 0, null, { delayMs: 0, durationMs: 1, paused: false }],
])("animation placed: %s", (_, elapsedMs, durationMs, clock, timing) => {
  expect(animationTimingForPresentation(elapsedMs, durationMs, clock)).toEqual(timing);
});
