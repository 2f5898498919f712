// The way to a place by its names, from far to near: part of the world, country, town, circuit.

import type { IntroTrack } from "./model";
import { canvas } from "./typography";

export function wayTo({ latitude, longitude, country, locationName, shortName }: IntroTrack): string[] {
  const world = latitude == null || longitude == null ? [] : [continentOf(latitude, longitude)];
  const names = [...world, country, locationName ?? "", shortName].map((name) => name.toUpperCase());
  // "Suzuka, Suzuka" says nothing twice.
  return [...new Set(names)].filter(Boolean);
}

/** Letters may get this much smaller before a name loses its end. */
const SMALLEST = 0.75;

/** `widthOf` measures at full size. A single word stays whole, however long. */
export function fitVenue(name: string, room: number, widthOf: (text: string) => number): string {
  const forms = venueForms(name);
  return forms.find((form) => widthOf(form) <= room / SMALLEST) ?? forms.at(-1)!;
}

/** For pictures: `font` is as a canvas takes it. */
export function venueIn(font: string, name: string, room: number): string {
  const ruler = canvas(1, 1);
  ruler.font = font;
  return fitVenue(name.toUpperCase(), room, (text) => ruler.measureText(text).width);
}

/** Circuits are called so in many languages, and it says nothing about where they are. */
const KINDS = new Set("CIRCUIT CIRCUITO CIRCUITS AUTODROMO AUTÓDROMO AUTODROM RACEWAY SPEEDWAY".split(" "));
/** No name ends on one of these. */
const LITTLE_WORDS = new Set(
  "GRAND OF THE AT IN NEAR AND & - DE DU DES LA LE LES DEL DELLA DI DO DA DOS EL DER DEM AM AN IM BEI".split(
    " ",
  ),
);
const isLittle = (word: string) => LITTLE_WORDS.has(word.toUpperCase());

/**
 * "Melbourne Grand Prix Circuit", "Melbourne Grand Prix", "Melbourne": venues are known by how they begin. But
 * "Circuit of the Americas" becomes "Americas".
 */
function venueForms(name: string): string[] {
  const words = name.split(" ");
  const isKindOnly = words.length > 2 && KINDS.has(words[0]!.toUpperCase()) && isLittle(words[1]!);
  const own = isKindOnly ? words.findIndex((word, i) => i > 1 && !isLittle(word)) : 0;
  if (own <= 0) return shorterForms(words, 1);
  return [...shorterForms(words, own + 1), ...shorterForms(words.slice(own), 1)];
}

/** "Francorchamps, Liège" leaves its comma behind. */
function shorterForms(words: readonly string[], fewest: number): string[] {
  const forms = words.map((_, i) => words.slice(0, words.length - i));
  return forms
    .filter((form) => form.length === fewest || (form.length > fewest && !isLittle(form.at(-1)!)))
    .map((form) => form.join(" ").replace(/,$/, ""));
}

/** As near as it matters for places with a circuit. */
export function continentOf(latitude: number, longitude: number): string {
  if (latitude < -60) return "ANTARCTICA";
  if (longitude < -25) {
    const isNorth = latitude > 12.6 || (latitude > 7.2 && longitude < -77.3);
    return isNorth ? "NORTH AMERICA" : "SOUTH AMERICA";
  }
  if (longitude > 110 && latitude < -10) return "OCEANIA";
  // Along the Red Sea.
  const isEastOfSuez = longitude > 32.5 + (30 - latitude) * 0.62 && latitude > 12.5;
  const southOfEurope = longitude < 0 ? 35.95 : longitude < 11.2 ? 37.4 : 34.4;
  if (latitude < southOfEurope && longitude < 52 && !isEastOfSuez) return "AFRICA";
  const isAsia = longitude > 60 || latitude < 34.4 || (longitude > 29 && latitude < 41.3);
  return isAsia ? "ASIA" : "EUROPE";
}
