// The ceremony's typefaces. The page knows them from its style sheets, and tells the film's worker, which has none.

import type { CeremonyEvent } from "../broadcast/podium-sequence/ceremony";
import type { Typeface } from "./messages";

const FACES = [
  "400 23px PodiumRegular",
  "400 40px PodiumSemi",
  "600 28px PodiumSemi",
  "700 60px PodiumNumbers",
  "48px PodiumEvent",
  "48px PodiumScript",
  "300 72px ScreenBrand",
  "400 76px ScreenBrand",
  "400 70px RoomSans",
  "500 70px RoomSans",
  "500 48px RacewearName",
];

/** They come in subsets, and only those that the ceremony's own letters need. */
export async function loadFaces(
  faces: FontFaceSet,
  { drivers, signature, ...texts }: Omit<CeremonyEvent, "flagMaps">,
): Promise<void> {
  const names = drivers.flatMap(({ name, countryName = "" }) => [name, countryName]);
  const { seriesName, track, countryName } = texts;
  const letters = ["Aa0", ...names, signature.name, signature.track, seriesName, track, countryName].join("");
  const loaded = await Promise.all(FACES.map((face) => faces.load(face, letters)));
  const missing = FACES.find((_, i) => loaded[i]!.length === 0);
  if (missing) throw new Error(`There is no typeface for ${missing}.`);
}

export function typefacesOf(page: Document): Typeface[] {
  const rules = [...page.styleSheets].flatMap((sheet) => [...sheet.cssRules]);
  return rules
    .filter((rule): rule is CSSFontFaceRule => rule instanceof CSSFontFaceRule)
    .map(({ style }) => {
      const value = (name: string) => style.getPropertyValue(name) || undefined;
      const descriptors = {
        style: value("font-style"),
        weight: value("font-weight"),
        stretch: value("font-stretch"),
        unicodeRange: value("unicode-range"),
      };
      return {
        family: style.getPropertyValue("font-family"),
        source: style.getPropertyValue("src"),
        descriptors,
      };
    });
}

export function registerTypefaces(faces: FontFaceSet, typefaces: readonly Typeface[]): void {
  for (const { family, source, descriptors } of typefaces) {
    faces.add(new FontFace(family.replaceAll(/["']/g, ""), source, descriptors));
  }
}
