// What the globe tells of tonight: the season's venues by the part of the world they are in, and the name of the place.

import { type CalendarRegion, type Coordinates, clamp, type Place, REGIONS } from "../intro-2/timeline";
import { type IntroModel, roundText } from "./model";
import { PALETTE } from "./palette";
import { canvas, fittedText, type IntroFamily, type Surface } from "./typography";

export interface GlobeContent {
  /** With the season's venues. */
  regions: CalendarRegion[];
  /** The same, and tonight's venue if the season doesn't know it. */
  pinRegions: CalendarRegion[];
  panelImages: Surface[];
  /** Round, country and place. */
  titleImages: Surface[];
  model: IntroModel;
  /** What the globe comes to rest on. */
  target: Coordinates | null;
}

const PANELS = [
  [360, 255],
  [360, 360],
  [360, 285],
  [430, 255],
] as const;
/** Boards come near to the viewer, but not every graphics card takes the picture of one with sixty names. */
const PANEL_DETAIL = 3;
const TALLEST_PICTURE = 4096;
const SAME_PLACE = 0.0001;

export function calendarRegion(latitude: number, longitude: number): 0 | 1 | 2 | 3 {
  if (longitude < -25) return 2;
  if (longitude > 65 || latitude < -35) return 3;
  if (latitude < 42 && longitude > 28) return 0;
  return 1;
}

export function globeContent(model: IntroModel): GlobeContent {
  const { track, event, calendar } = model;
  const target = coordinatesOf(track);
  // Where nobody knows the country, the circuit stands in its place.
  const place = track.locationName || track.shortName;
  const regions = REGIONS.map((region): CalendarRegion => ({ ...region, places: [] }));
  for (const { name, latitude, longitude, selected } of calendar) {
    const isHere =
      target !== null &&
      Math.abs(latitude - target[0]) < SAME_PLACE &&
      Math.abs(longitude - target[1]) < SAME_PLACE;
    const place: Place = [name.toUpperCase(), latitude, longitude, selected ?? isHere];
    regions[calendarRegion(latitude, longitude)]!.places.push(place);
  }
  const pinRegions = regions.map((region) => ({ ...region, places: [...region.places] }));
  const isInSeason = regions.some(({ places }) => places.some(([, , , selected]) => selected));
  if (target && !isInSeason) {
    pinRegions[calendarRegion(...target)]!.places.push([track.shortName.toUpperCase(), ...target, true]);
  }
  return {
    ...{ regions, pinRegions, model, target },
    panelImages: regions.map(({ places }, i) => paintPanel(places, PANELS[i]!)),
    titleImages: titleCards(
      roundText(event),
      track.country.toUpperCase(),
      place === track.country ? "" : place.toUpperCase(),
    ),
  };
}

/** Of the season that the film was designed with. */
export function demoPictures(): Pick<GlobeContent, "panelImages" | "titleImages"> {
  return {
    panelImages: REGIONS.map(({ places }, i) => paintPanel(places, PANELS[i]!)),
    titleImages: titleCards("ROUND 13", "ITALY", "MONZA"),
  };
}

function titleCards(round: string, country: string, venue: string): Surface[] {
  const countryAir = airBetween(country, "IntroBlack", 205.32, 1700, 0.55);
  const venueAir = airBetween(venue, "IntroDigits", 91.34, 1476, 0.3);
  return [
    locationCard(round, 1056, 142, [74, 24, 912, 92], {
      ...{ family: "IntroWide", color: "#ea001b", spacing: 0.3 },
    }),
    locationCard(country, 3072, 266, [32, 30.34, 3008, 205.32], {
      ...{ family: "IntroBlack", color: PALETTE.text, spacing: countryAir },
    }),
    locationCard(venue, 1536, 124, [30, 16.66, 1476, 91.34], {
      ...{ family: "IntroDigits", color: PALETTE.text, spacing: venueAir },
    }),
  ];
}

/** Long names fill the width by their letters, short ones by the air between them. */
function airBetween(text: string, family: IntroFamily, height: number, spread: number, most: number): number {
  const surface = canvas(1, 1);
  surface.font = `1000px ${family}`;
  const { width, actualBoundingBoxAscent } = surface.measureText(text);
  const size = (height / Math.max(1, actualBoundingBoxAscent)) * 1000;
  const gaps = Math.max(1, [...text].length - 1);
  return clamp((spread / size - width / 1000) / gaps, 0, most);
}

function coordinatesOf({ latitude, longitude }: IntroModel["track"]): Coordinates | null {
  return latitude == null || longitude == null ? null : [latitude, longitude];
}

function paintPanel(places: readonly Place[], [width, height]: readonly [number, number]): Surface {
  const step = Math.min(66, Math.max(46, (height - 28) / Math.max(1, places.length)));
  // A board ends below its last name, or one with a single venue would stand there nearly empty.
  const needed = places.length > 0 ? Math.round(36 + (places.length - 1) * step + 29.4) : height;
  const detail = Math.min(PANEL_DETAIL, TALLEST_PICTURE / needed);
  const surface = canvas(width * detail, needed * detail);
  surface.scale(detail, detail);
  const room = width - 44;
  for (const [i, [label, , , selected]] of places.entries()) {
    const top = 18 + i * step;
    const rowTop = top - (step - 29.4) / 2;
    if (selected) {
      surface.fillStyle = PALETTE.accent;
      surface.fillRect(0, rowTop, width, step);
    } else if (i > 0 && !places[i - 1]![3]) {
      surface.fillStyle = "#ffffff24";
      surface.fillRect(22, rowTop, room, 1);
    }
    surface.font = "42px IntroName";
    const natural = surface.measureText(label).width + Math.max(0, [...label].length - 1);
    fittedText(surface, label, {
      ...{ x: 22, y: top + 29.4, width: room, size: 42 * Math.min(1, room / Math.max(1, natural)) },
      ...{ color: selected ? PALETTE.text : "#d4d3d8", family: "IntroName", spacing: 1 },
    });
  }
  return surface;
}

type CardLook = { family: IntroFamily; color: string; spacing?: number };

/** One line, as high as its box unless it is too long for it. `spacing` counts in heights of the letters. */
function locationCard(
  text: string,
  width: number,
  height: number,
  [x, y, boxWidth, boxHeight]: readonly [number, number, number, number],
  { family, color, spacing = 0 }: CardLook,
): Surface {
  const surface = canvas(width, height);
  if (spacing !== 0) surface.fontKerning = "none";
  const letters = [...text].length;
  const measure = (size: number) => {
    surface.font = `${size}px ${family}`;
    const { width: natural, actualBoundingBoxAscent, actualBoundingBoxDescent } = surface.measureText(text);
    return {
      width: natural + Math.max(0, letters - 1) * size * spacing,
      ascent: actualBoundingBoxAscent,
      height: actualBoundingBoxAscent + actualBoundingBoxDescent,
    };
  };
  let size = (boxHeight / Math.max(1, measure(1000).height)) * 1000;
  size *= Math.min(1, boxWidth / Math.max(1, measure(size).width));
  const { ascent, height: lettersHeight } = measure(size);
  fittedText(surface, text, {
    ...{ x: x + boxWidth / 2, y: y + (boxHeight - lettersHeight) / 2 + ascent, align: "center" },
    ...{ width: boxWidth, size, family, color, spacing: size * spacing },
  });
  return surface;
}
