// The season in which the simulated weekend stands: a race every other week around the world, of which this is the eleventh of
// twelve. What happened before follows from each driver's pace and some luck.

import { safeDriverName, teamName } from "../../../../public/js/driver-format-core";
import type { RaceClass, Season, SeasonRace } from "../../results/season";
import type { Entry } from "./entries";
import { randomFrom } from "./random";

/** Each with its country as flags call it, without the round that is driven now: that comes before the last one. */
const CALENDAR = [
  { track: "Phillip Island", country: "Australia" },
  { track: "Suzuka", country: "Japan" },
  { track: "Imola", country: "Italy" },
  { track: "Barcelona", country: "Spain" },
  { track: "Spa-Francorchamps", country: "Belgium" },
  { track: "Silverstone", country: "England" },
  { track: "Hungaroring", country: "Hungary" },
  { track: "Road America", country: "United States" },
  { track: "Montreal", country: "Canada" },
  { track: "Interlagos", country: "Brazil" },
  { track: "Monza", country: "Italy" },
] as const;

/** Seconds a lap that a good or bad day is worth. It makes the best of both classes change places. */
const LUCK_S = 0.5;
const ABSENT = 0.07;

export function seasonBefore(entries: readonly Entry[]): Season {
  const random = randomFrom(4711);
  const races = CALENDAR.slice(0, -1).map(
    ({ track, country }, at): SeasonRace => ({
      event: 0,
      round: at + 1,
      track,
      country,
      classes: driven(entries, random),
    }),
  );
  const { track, country } = CALENDAR.at(-1)!;
  const calendar = [{ round: CALENDAR.length + 1, track, country }];
  return { name: "Simulated Season", best: { counted: 8, of: CALENDAR.length + 1 }, calendar, races };
}

function driven(entries: readonly Entry[], random: () => number): RaceClass[] {
  const order = entries
    .map((entry) => ({
      entry,
      lapS: entry.deficitS + LUCK_S * (random() + random()),
      isHere: random() > ABSENT,
    }))
    .filter(({ isHere }) => isHere)
    .sort((one, other) => one.lapS - other.lapS);
  const classes = new Set(entries.map(({ carClass }) => carClass));
  return [...classes].map(({ id, shortName: name }) => ({
    id,
    name,
    drivers: order
      .filter(({ entry }) => entry.carClass.id === id)
      .map(({ entry }) => ({
        ...(entry.mates
          ? { customerId: 0, name: teamName(entry.team), division: 0 }
          : { customerId: entry.userId, name: safeDriverName(entry.name), division: entry.division }),
        country: entry.flair,
        carNumber: entry.carNumber,
        car: entry.carClass.carName,
        carDesign: carDesignOf(entry),
      })),
  }));
}

export function carDesignOf({ carIdx, colors }: Entry): string {
  return [carIdx % 24, ...colors].join(",");
}
