import { beforeEach, expect, test } from "vitest";
import type { PlaybackClock } from "../../../contract/feed";
import { lapDifference } from "../trackmap-playback";
import {
  hideCar,
  landOnTargets,
  type MapFrame,
  moveCars,
  processTelemetry,
  resetTelemetryAnchors,
} from "./motion";
import { state } from "./state";

const [car] = state.cars as [(typeof state.cars)[0]];
const PICTURE_MS = 1000 / 60;
/** Of a lap, in a second. */
const SPEED = 0.0125;

/** The wall's clock; it only ever goes on. */
let now = 1000;

beforeEach(() => {
  now += 60_000;
  state.isReplayed = false;
  resetTelemetryAnchors();
  hideCar(car);
});

const sample = (SessionTime: number, lapPct: number, more: MapFrame = {}) =>
  processTelemetry({ SessionNum: 2, SessionTime, CarIdxLapDistPct: [lapPct], ...more }, now);

/** Draws as the display does, and tells how far the dot came with each picture. */
function draw(durationMs: number): number[] {
  return Array.from({ length: Math.round(durationMs / PICTURE_MS) }, () => {
    const before = car.renderPct;
    now += PICTURE_MS;
    moveCars(now);
    return lapDifference(before, car.renderPct);
  });
}

test.each<[string, number, number[], PlaybackClock | undefined]>([
  ["live", 0.06, [0, 7, 2, 31, 0, 14, 1, 0], undefined],
  ["in a replay", 0.12, [0, 7, 2, 31, 0, 14, 1, 0], { paused: false, speed: 1 }],
  ["in slow motion", 0.12, [0], { paused: false, speed: 0.25 }],
  ["in the fastest replay", 0.06, [0, 7, 2, 9], { paused: false, speed: 16 }],
])("%s a car glides through the start line, with no picture slower or faster", (_, everyS, delays, clock) => {
  state.isReplayed = clock !== undefined;
  const rate = clock?.speed ?? 1;
  const begin = now;
  const steps: number[] = [];
  for (let i = 0; i < 160; i++) {
    const raceS = i * everyS * rate;
    const arrivesMs = begin + i * everyS * 1000 + delays[i % delays.length]!;
    steps.push(...draw(arrivesMs - now));
    sample(100 + raceS, (0.95 + raceS * SPEED) % 1, {
      ReplayFrameNum: Math.floor(raceS * 60),
      ...(clock && { _playbackClock: clock }),
    });
  }
  const expected = (SPEED * rate * PICTURE_MS) / 1000;
  const settled = steps.slice(120);
  expect(Math.min(...settled) / expected).toBeGreaterThan(0.8);
  expect(Math.max(...settled) / expected).toBeLessThan(1.2);
});

test("without new samples a live car runs on for half a second, then stands", () => {
  for (let i = 0; i < 20; i++) {
    sample(i * 0.06, i * 0.06 * SPEED);
    draw(60);
  }
  const last = car.targetPct;
  const steps = draw(3000);
  expect(Math.min(...steps)).toBeGreaterThanOrEqual(0);
  expect(steps.slice(90).every((step) => step === 0)).toBe(true);
  expect(car.renderPct - last).toBeCloseTo(SPEED * 0.5, 3);
});

test.each<[string, number, number]>([
  ["where it is now, though its last picture is nearly a lap old", 0.54, 0.501],
  ["where it has run on to since its last sample", 0.504, 0.504],
])("after a pause in drawing, a car is %s", (_, drawnPct, place) => {
  sample(100, 0.5);
  now += 60;
  sample(100.06, 0.501);
  car.renderPct = drawnPct;
  landOnTargets();
  expect(car.renderPct).toBe(place);
});

const PAUSED = { paused: true, speed: 0 };
const PLAYING = { paused: false, speed: 1 };

// The sample before saw it at 0.5, sixty milliseconds earlier and at 100 s.
test.each<[string, MapFrame, number]>([
  ["set back on track", { CarIdxLapDistPct: [0.49] }, 0.49],
  ["towed", { CarIdxLapDistPct: [0.7] }, 0.7],
  ["another session", { SessionNum: 1 }, 0.501],
  ["the session began again", { SessionTime: 3 }, 0.501],
  ["a paused replay that somebody moves", { _playbackClock: PAUSED }, 0.501],
  ["a replay that was moved back", { _playbackClock: PLAYING, SessionTime: 99.98 }, 0.501],
  ["a replay that skipped frames", { _playbackClock: PLAYING, ReplayFrameNum: 6121 }, 0.501],
])("a car is where its sample says, at once: %s", (_, frame, place) => {
  state.isReplayed = frame._playbackClock !== undefined;
  const replay = state.isReplayed ? { ReplayFrameNum: 6000, _playbackClock: PLAYING } : {};
  sample(100, 0.5, replay);
  now += 60;
  sample(100.06, 0.501, { ...replay, ...frame });
  expect(car).toMatchObject({ renderPct: place, velocityPerMs: 0, visible: true });
});

test.each<[string, MapFrame]>([
  ["in the pits", { CarIdxOnPitRoad: [true] }],
  ["gone from the world", { CarIdxTrackSurface: [-1] }],
  ["of a class that the region leaves out", { CarIdxLapDistPct: [-1] }],
])("no dot for a car %s", (_, frame) => {
  sample(100, 0.5);
  now += 1100;
  sample(101.1, 0.501, frame);
  expect(car).toMatchObject({ renderPct: -1, visible: false });
});

test("a car whose connection falters for half a second drives on", () => {
  const steps = Array.from({ length: 60 }, (_, i) => {
    const raceS = i * 0.05;
    sample(100 + raceS, i >= 30 && i < 40 ? -1 : 0.5 + raceS * SPEED);
    return draw(50);
  }).flat();
  const expected = (SPEED * PICTURE_MS) / 1000;
  const settled = steps.slice(60);
  expect(Math.min(...settled) / expected).toBeGreaterThan(0.8);
  expect(Math.max(...settled) / expected).toBeLessThan(1.2);
});

test("live samples too close together give no speed, a replayed frame that comes again changes nothing", () => {
  sample(100, 0.5);
  now += 10;
  sample(100.01, 0.503);
  expect(car).toMatchObject({ renderPct: 0.503, velocityPerMs: 0 });

  state.isReplayed = true;
  for (const [time, lapPct] of [
    [200, 0.1],
    [200.1, 0.101],
    [200.1, 0.101],
  ] as const) {
    now += 100;
    sample(time, lapPct, { _playbackClock: PLAYING });
  }
  expect(car.velocityPerMs).toBeCloseTo(0.00001, 7);
});
