// The outline of tonight's country, as sharp as the viewer sees it when the globe has come to rest.

import { CanvasTexture, RedFormat, Vector4 } from "three";
import { insidePolygon } from "../intro/plane-shapes";
import { canvas } from "../intro/typography";
import type { Coordinates } from "./timeline";

/** Longitude before latitude, in twelfths of a degree. The first place is given, the others as steps from the one before. */
type Outline = readonly number[];
/** Each country as the outlines of its pieces. */
export type Countries = readonly (readonly Outline[])[];

const UNITS_A_DEGREE = 12;
const PICTURE = 1024;
const MARGIN = 1.04;
/** Around the venue, in degrees. Beyond it a country lies behind the horizon anyway. */
const FARTHEST = 60;

type Place = [longitude: number, latitude: number];

interface HomeCountry {
  map: CanvasTexture;
  /** Middle and size of the picture on the map of the whole Earth, each from 0 to 1. */
  frame: Vector4;
}

/** Countries are filled in dark, their borders bright. Without a venue, or out at sea, the picture is empty. */
export function homeCountry(countries: Countries, venue: Coordinates | null): HomeCountry {
  const rings = venue ? countryAt(countries, venue) : [];
  const places = rings.flat();
  const [west, east] = extent(places.map(([longitude]) => longitude));
  const [south, north] = extent(places.map(([, latitude]) => latitude));
  const [width, height] = [(east - west) * MARGIN, (north - south) * MARGIN];
  const [middleX, middleY] = [(west + east) / 2, (south + north) / 2];

  const surface = canvas(PICTURE, PICTURE);
  surface.fillRect(0, 0, PICTURE, PICTURE);
  surface.beginPath();
  for (const ring of rings) {
    for (const [i, [longitude, latitude]] of ring.entries()) {
      const x = ((longitude - middleX) / width + 0.5) * PICTURE;
      const y = (0.5 - (latitude - middleY) / height) * PICTURE;
      if (i === 0) surface.moveTo(x, y);
      else surface.lineTo(x, y);
    }
    surface.closePath();
  }
  surface.fillStyle = "#787878";
  surface.fill("evenodd");
  // As wide on the globe for a large country as for a small one.
  Object.assign(surface, { strokeStyle: "#fff", lineJoin: "round" });
  surface.lineWidth = Math.min(40, Math.max(2.5, (PICTURE / Math.max(width, height)) * 0.24));
  surface.stroke();

  const map = Object.assign(new CanvasTexture(surface.canvas), { format: RedFormat, anisotropy: 4 });
  const frame = new Vector4(middleX / 360 + 0.5, middleY / 180 + 0.5, width / 360, height / 180);
  return { map, frame };
}

/** Its pieces near the venue. Circuits on a coast may lie a little outside of every outline. */
function countryAt(countries: Countries, [latitude, longitude]: Coordinates): Place[][] {
  let nearest: { rings: Place[][]; distance: number } = { rings: [], distance: 1 };
  for (const country of countries) {
    const rings = country.map(placesOf);
    const isInside = rings.filter((ring) => insidePolygon([longitude, latitude], ring)).length % 2 === 1;
    const distance = isInside
      ? 0
      : Math.min(...rings.flat().map(([x, y]) => Math.hypot(x - longitude, y - latitude)));
    if (distance < nearest.distance) nearest = { rings, distance };
  }
  return nearest.rings.filter((ring) =>
    ring.some(([x, y]) => Math.abs(x - longitude) < FARTHEST && Math.abs(y - latitude) < FARTHEST / 2),
  );
}

function placesOf(outline: Outline): Place[] {
  const places: Place[] = [];
  let [x, y] = [0, 0];
  for (let i = 0; i < outline.length; i += 2) {
    x += outline[i]!;
    y += outline[i + 1]!;
    places.push([x / UNITS_A_DEGREE, y / UNITS_A_DEGREE]);
  }
  return places;
}

function extent(values: readonly number[]): [low: number, high: number] {
  return values.length === 0 ? [0, 1] : [Math.min(...values), Math.max(...values)];
}
