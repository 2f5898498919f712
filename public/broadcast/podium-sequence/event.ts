// The ceremony that the scenes show when nobody gives them one.

import { PODIUM_DRIVERS } from "../podium-3d/event-data";
import type { CeremonySignature, PodiumDriver } from "./ceremony";

/** In finishing order. */
export const NAMES: readonly string[] = Object.freeze(["TIAGO VALLORI", "KEVAN DORSILL", "ORWIN PELSTOK"]);

const OUTFITS: readonly Pick<PodiumDriver, "color" | "accent" | "skin">[] = [
  { color: "#a5161d", accent: "#f2e6cf", skin: "#d1a180" },
  { color: "#1c2733", accent: "#48cabb", skin: "#d0a087" },
  { color: "#17273e", accent: "#e2762b", skin: "#c99a7c" },
];

/** From left to right: second, winner, third. */
export const DRIVERS: readonly PodiumDriver[] = Object.freeze(
  PODIUM_DRIVERS.map((driver) => ({
    ...driver,
    ...OUTFITS[driver.rank - 1],
    name: NAMES[driver.rank - 1]!,
  })),
);

export const SIGNATURE: CeremonySignature = Object.freeze({
  name: "Tiago",
  track: "Autodromo Do Vale",
  date: "2026-09-20",
  round: 13,
});
