import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { rng } from "../scene/numbers";
import { DRIVERS, LoopbackRace, Race } from "./race";
import { buildTrack } from "./track";

test.each([
  [7, [0.23878, 0.91349, 0.61249]],
  [20261124, [0.48385, 0.51181, 0.02924]],
])("seed %i makes up the same numbers everywhere", (seed, numbers) => {
  const draw = rng(seed);
  for (const number of numbers) expect(draw()).toBeCloseTo(number, 5);
});

test.each([
  ["Monza", 239],
  ["Spa", 523],
  ["Barcelona", 345],
])("cars fight on the side where they are and never in one place: %s", (_, id) => {
  const race = new LoopbackRace(circuit(id));
  let merged = 0;
  const drive = (minutes: number) => {
    for (let i = 0; i < minutes * 60 * 120; i++) {
      race.step(1 / 120);
      if (i % 12 === 0) merged += countMerged(race);
    }
  };
  drive(2);
  race.resetStats();
  drive(4);
  const { absError, samples, sideCorrect, sideSamples } = race.stats;
  expect(race.estimator.readyCount(race.cars)).toBe(5);
  expect(absError / samples).toBeLessThan(1);
  expect(sideCorrect / sideSamples).toBeGreaterThan(0.9);
  expect(merged).toBe(0);
});

function circuit(id: number) {
  const record = JSON.parse(readFileSync(`public/data/tracks/${id}.json`, "utf8"));
  return buildTrack(record, { label: "", lengthM: record.lengthM, widthM: 14 });
}

/** Pairs whose bodies, 4.6 by 1.9 m, are drawn into each other. */
function countMerged(race: LoopbackRace): number {
  return race.cars.reduce((sum, car, i) => {
    const inOnePlace = race.cars
      .slice(i + 1)
      .filter((other) => Math.abs(race.gapMeters(car, other)) < 4.6 && Math.abs(car.lat - other.lat) < 1.9);
    return sum + inOnePlace.length;
  }, 0);
}

test("the demo race says how far each car is behind, and which lap it is", () => {
  const race = new Race(circuit(239), DRIVERS, { lap: 18, laps: 20 });
  const [leader, second] = race.order;
  expect(race.gapLabel(leader!)).toBe("LÍDER");
  expect(Number(race.gapLabel(second!))).toBeCloseTo(race.timeGap(second!, leader!), 2);
  expect(race.lapLabel()).toBe("VOLTA 19/20");
});
