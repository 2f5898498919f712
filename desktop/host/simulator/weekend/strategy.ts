// How quick each car is in the race, and when it stops for which tyres.

import type { Entry } from "./entries";
import { createRunner, type Rules, type Runner, type Stop } from "./field";
import type { Lap } from "./lap";
import { randomFrom } from "./random";
import { lapInRaceOf, RACE } from "./session";

const [SOFT, MEDIUM, HARD] = [0, 1, 2] as const;
const TYRES = [
  { extraS: -0.5, wearS: 0.08 },
  { extraS: 0, wearS: 0.045 },
  { extraS: 0.3, wearS: 0.028 },
];
const FUEL_S = 0.024;
/** Over a distance the quick ones save their tyres, and the field is closer together than over one lap. */
const RACE_SPREAD = 0.65;

/** Starting tyre, then for each stop its lap and the tyre fitted. */
const STRATEGIES: readonly { start: number; stops: readonly (readonly [number, number])[] }[] = [
  { start: MEDIUM, stops: [[17, HARD]] },
  { start: SOFT, stops: [[13, HARD]] },
  { start: MEDIUM, stops: [[19, MEDIUM]] },
  { start: HARD, stops: [[22, SOFT]] },
  {
    start: SOFT,
    stops: [
      [10, MEDIUM],
      [22, MEDIUM],
    ],
  },
  { start: MEDIUM, stops: [[16, HARD]] },
  { start: HARD, stops: [[23, SOFT]] },
];

export function raceRules(on: Lap, laps: number, entries: readonly Entry[], seed: number): Rules {
  const random = randomFrom(seed);
  const byIdx = new Map(entries.map((entry) => [entry.carIdx, entry]));
  // Tyres and fuel last for a share of the race, whatever its laps.
  const usualLaps = RACE.laps / laps;
  return {
    neutral: false,
    abreast: true,
    closestS: 0.1,
    lapTimeS(runner, lap) {
      const entry = byIdx.get(runner.carIdx);
      if (!entry) return on.seconds;
      const tyre = TYRES[runner.compound]!;
      const base = entry.carClass.raceLapS + entry.deficitS * RACE_SPREAD;
      const form = (random() + random() - 1) * 0.4;
      const wearS = tyre.wearS * usualLaps * runner.tyreLaps;
      return (base + tyre.extraS + wearS + FUEL_S * usualLaps * (laps - lap) + form) * on.stretch;
    },
  };
}

export function gridRunners(
  on: Lap,
  laps: number,
  entries: readonly Entry[],
  grid: readonly number[],
): Runner[] {
  const random = randomFrom(4127);
  // On the shortest ovals a long grid would reach round to its own beginning.
  const rowM = Math.min(8, (0.6 * on.lengthM) / grid.length);
  return grid.map((carIdx, place) => {
    const runner = createRunner(on, carIdx, entries.length);
    const strategy = STRATEGIES[(carIdx * 5) % STRATEGIES.length]!;
    runner.progress = on.secondsTo(on.lengthM - 9 - rowM * place) - 2 * on.seconds;
    runner.column = place % 2 === 0 ? 2.9 : -2.9;
    runner.aside = runner.column;
    runner.compound = strategy.start;
    runner.stops = strategy.stops.map(([lap, compound]): Stop => {
      const usualLap = lap + Math.floor(random() * 3) - 1;
      return { lap: lapInRaceOf(laps, usualLap), compound, standS: 9 + random() * 4 };
    });
    runner.cleanRate = 0.96 + (random() - 0.5) * 0.08;
    return runner;
  });
}
