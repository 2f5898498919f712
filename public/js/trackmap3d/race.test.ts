import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { rng } from "../scene/numbers";
import { LoopbackRace } from "./race";
import { buildTrack, TRACKS } from "./track";

test.each([
  [7, [0.23878, 0.91349, 0.61249]],
  [20261124, [0.48385, 0.51181, 0.02924]],
])("seed %i makes up the same numbers everywhere", (seed, numbers) => {
  const draw = rng(seed);
  for (const number of numbers) expect(draw()).toBeCloseTo(number, 5);
});

test("cars seen through the feed are drawn on the side where they are", () => {
  const monza = JSON.parse(readFileSync("public/data/tracks/239.json", "utf8"));
  const race = new LoopbackRace(buildTrack(monza, TRACKS[239]!));
  const drive = (minutes: number) => {
    for (let i = 0; i < minutes * 60 * 120; i++) race.step(1 / 120);
  };
  drive(2);
  race.resetStats();
  drive(4);
  const { absError, samples, sideCorrect, sideSamples } = race.stats;
  expect(race.estimator.readyCount(race.cars)).toBe(5);
  expect(absError / samples).toBeLessThan(1);
  expect(sideCorrect / sideSamples).toBeGreaterThan(0.7);
});
