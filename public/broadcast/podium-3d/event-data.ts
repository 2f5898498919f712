// A ceremony to work with when there is no race, and how many flags each driver's country gets.

import type { PodiumDriver } from "../podium-sequence/ceremony";

export const SERIES_NAME = "TARVEL GRAND PRIX SERIES";

/** From left to right, as the crowd sees them. */
export const PODIUM_DRIVERS: readonly PodiumDriver[] = Object.freeze([
  {
    rank: 2,
    x: -2.2,
    height: 0.6,
    name: "KEVAN DORSILL",
    number: "63",
    country: "GB",
    skin: "#d0a087",
  },
  {
    rank: 1,
    x: 0,
    height: 1,
    name: "TIAGO VALLORI",
    number: "12",
    country: "IT",
    skin: "#d1a180",
    handOnChest: true,
  },
  {
    rank: 3,
    x: 2.2,
    height: 0.6,
    name: "ORWIN PELSTOK",
    number: "3",
    country: "NL",
    skin: "#c99a7c",
    color: "#17273e",
    accent: "#e2762b",
  },
]);

/** By place: one hangs over the stage, the others fly in the crowd. */
export const FLAG_TOTALS: Readonly<Record<number, number>> = Object.freeze({ 1: 10, 2: 6, 3: 3 });

/** The countries of all flags in the crowd. Each of the `extras` brings one. */
export function crowdFlagCountries(
  drivers: readonly PodiumDriver[] = PODIUM_DRIVERS,
  extras: readonly PodiumDriver[] = [],
): string[] {
  const ofDrivers = drivers.flatMap(({ rank, country = "" }) =>
    new Array<string>((FLAG_TOTALS[rank] ?? 1) - 1).fill(country),
  );
  return [...ofDrivers, ...extras.map(({ country = "" }) => country)];
}
