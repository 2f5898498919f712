// How quick each car is in the race, and when it stops for which tyres.

import type { Entry } from "./entries";
import { createRunner, type Rules, type Runner, type Stop } from "./field";
import type { Lap } from "./lap";
import { randomFrom } from "./random";
import { lapInRaceOf, RACE } from "./session";

const [SOFT, MEDIUM, HARD] = [0, 1, 2] as const;
/** Seconds a lap that each is slower than the medium one when new, and that it loses with every lap. */
const TYRES = [
  { extraS: -0.5, wearS: 0.08 },
  { extraS: 0, wearS: 0.045 },
  { extraS: 0.3, wearS: 0.028 },
];
/** A lap, for each lap of fuel on board. */
const FUEL_S = 0.024;
/** Between a good lap and a middling one. */
const FORM_S = 0.4;
/** Over a distance the quick ones save their tyres, and the field is closer together than over one lap. */
const RACE_SPREAD = 0.65;

/** In the stall: at least, and how much longer it can take. */
const STAND_S = 9;
const LONGER_STAND_S = 4;

/** The first place on the grid stands so far before the line, and the others behind it to the left and to the right. */
const POLE_M = 9;
const ROW_M = 8;
const BESIDE_M = 2.9;
/** How quick off the line they are, around a little less than the usual speed. */
const STARTS_AT = 0.96;
const START_SPREAD = 0.08;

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
      const baseS = entry.carClass.raceLapS + entry.deficitS * RACE_SPREAD;
      const formS = (random() + random() - 1) * FORM_S;
      const wearS = tyre.wearS * usualLaps * runner.tyreLaps;
      return (baseS + tyre.extraS + wearS + FUEL_S * usualLaps * (laps - lap) + formS) * on.stretch;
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
  const rowM = Math.min(ROW_M, (0.6 * on.lengthM) / grid.length);
  return grid.map((carIdx, place) => {
    const runner = createRunner(on, carIdx, entries.length);
    const strategy = STRATEGIES[(carIdx * 5) % STRATEGIES.length]!;
    runner.progress = on.secondsTo(on.lengthM - POLE_M - rowM * place) - 2 * on.seconds;
    runner.column = place % 2 === 0 ? BESIDE_M : -BESIDE_M;
    runner.aside = runner.column;
    runner.compound = strategy.start;
    runner.stops = strategy.stops.map(([lap, compound]): Stop => {
      const usualLap = lap + Math.floor(random() * 3) - 1;
      return { lap: lapInRaceOf(laps, usualLap), compound, standS: STAND_S + random() * LONGER_STAND_S };
    });
    runner.cleanRate = STARTS_AT + (random() - 0.5) * START_SPREAD;
    return runner;
  });
}
