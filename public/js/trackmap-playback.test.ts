import { expect, test } from "vitest";
import {
  advanceLiveTrackMapCar,
  createSampleClock,
  type GlidingCar,
  trackMapPlaybackCheckpointKey,
  trackMapPlaybackFrame,
} from "./trackmap-playback";

const CAR: GlidingCar = {
  renderPct: 0.5,
  targetPct: 0.5,
  velocityPerMs: 0.00001,
  sampleAgeMs: 0,
  motionDt: 16,
};

test.each<[string, Partial<GlidingCar>, number]>([
  ["drives on at its speed", { sampleAgeMs: 16 }, 0.50016],
  ["drives on over the line", { renderPct: 0.9999, targetPct: 0.9999, sampleAgeMs: 16 }, 0.00006],
  ["waits when it is ahead", { renderPct: 0.51 }, 0.51],
  ["catches up a little at a time", { renderPct: 0.49, velocityPerMs: 0 }, 0.49181],
  ["jumps where it can't have driven", { renderPct: 0.44 }, 0.5],
  ["catches up over the line", { renderPct: 0.99, targetPct: 0.02 }, 0.99557],
  ["runs on for half a second and no longer", { renderPct: 0.505, sampleAgeMs: 600 }, 0.505],
  ["stands on what is no number", { velocityPerMs: Number.NaN, sampleAgeMs: undefined as never }, 0.5],
])("a live dot %s", (_, changes, place) => {
  expect(advanceLiveTrackMapCar({ ...CAR, ...changes })).toBeCloseTo(place, 5);
});

test.each<[string, Parameters<typeof trackMapPlaybackFrame>, { elapsedMs: number; deltaMs: number }]>([
  ["at double speed", [{ paused: false, speed: 2 }, 100, 150], { elapsedMs: 200, deltaMs: 50 }],
  ["half a second past its frame", [{ paused: false, speed: 2 }, 400, 460], { elapsedMs: 500, deltaMs: 40 }],
  ["not at all while paused", [{ paused: true, speed: 1 }, 400], { elapsedMs: 0, deltaMs: 0 }],
])("a replay runs on %s", (_, given, frame) => {
  expect(trackMapPlaybackFrame(...given)).toEqual(frame);
});

test("two frames show the same moment only when session, time and frame are the same", () => {
  const moment = { sessionNum: 2, sessionTime: 100.5, replayFrameNum: 6030 };
  const key = trackMapPlaybackCheckpointKey(moment);
  expect(trackMapPlaybackCheckpointKey({ ...moment })).toBe(key);
  for (const change of [{ sessionNum: 1 }, { sessionTime: undefined }, { replayFrameNum: 6031 }]) {
    expect(trackMapPlaybackCheckpointKey({ ...moment, ...change })).not.toBe(key);
  }
});

test("samples that come in fits and starts are as far apart as they were taken", () => {
  const evenArrivalMs = createSampleClock();
  const delays = [3, 18, 2, 40, 0, 0, 25, 7, 61, 4];
  const times = Array.from({ length: 200 }, (_, i) => evenArrivalMs(i * 60, 5000 + i * 60 + delays[i % 10]!));
  const steps = times.slice(101).map((time, i) => time - times[100 + i]!);
  expect(Math.max(...steps.map((step) => Math.abs(step - 60)))).toBeLessThan(2);
  // The session stood still for a minute.
  expect(evenArrivalMs(200 * 60, 77_000)).toBe(77_000);
  // A fast replay was moved back.
  expect(evenArrivalMs(199 * 60, 77_060)).toBe(77_060);
});
