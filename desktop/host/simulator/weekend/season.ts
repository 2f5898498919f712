// The season in which the simulated weekend stands: a race every other week around the world, of which this is the eleventh of
// twelve. What happened before follows from each driver's pace and some luck.

import { safeDriverName, teamName } from "../../../../public/js/driver-format-core";
import type { RaceClass, Season, SeasonRace } from "../../results/season";
import type { Entry } from "./entries";
import { randomFrom } from "./random";

interface CalendarRound {
  track: string;
  /** As flags call it. */
  country: string;
  /** Where on the globe. */
  latitudeDeg: number;
  longitudeDeg: number;
}

const round = (track: string, country: string, latitudeDeg: number, longitudeDeg: number): CalendarRound => ({
  track,
  country,
  latitudeDeg,
  longitudeDeg,
});

/** Without the round that is driven now, which comes before the last one. */
const CALENDAR: readonly CalendarRound[] = Object.freeze([
  round("Phillip Island", "Australia", -38.501, 145.235),
  round("Suzuka", "Japan", 34.846, 136.537),
  round("Imola", "Italy", 44.344, 11.717),
  round("Barcelona", "Spain", 41.569, 2.257),
  round("Spa-Francorchamps", "Belgium", 50.437, 5.97),
  round("Silverstone", "England", 52.073, -1.017),
  round("Hungaroring", "Hungary", 47.582, 19.251),
  round("Road America", "United States", 43.798, -87.992),
  round("Montreal", "Canada", 45.503, -73.529),
  round("Interlagos", "Brazil", -23.701, -46.7),
  round("Monza", "Italy", 45.622, 9.283),
]);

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
