// Where lamps burn around the venue at night, as a picture of their light alone: along every street of a town, and between its houses.

import { addLine, addRing, planeSurface } from "./terrain-brushes";
import type { CityBuilding } from "./terrain-city";
import type { Country } from "./terrain-country";
import type { Grounds } from "./terrain-grounds";
import { meanOf, type VenueRoad } from "./terrain-layout";
import { MAP_BOUNDS } from "./track-layout";

/** A dot of light and the ground that it falls on: how wide, and how bright. */
const LIGHT = [
  [13, 0.09],
  [6, 0.16],
  [2.3, 0.95],
] as const;
const BETWEEN_LAMPS = { street: 10, road: 17 };

interface LitCountry {
  country: Pick<Country, "parcels">;
  grounds: Pick<Grounds, "water" | "lakes" | "roads">;
  surroundings: { roads: readonly VenueRoad[] } | null;
}

export function paintLamps(
  { country, grounds, surroundings }: LitCountry,
  city: readonly CityBuilding[],
  draw: () => number,
): HTMLCanvasElement {
  const surface = planeSurface(2);
  const [left, top, right, bottom] = MAP_BOUNDS;
  surface.fillRect(left, top, right - left, bottom - top);

  const streets = new Path2D();
  for (const { outline, use } of country.parcels) {
    if (use === "town" || use === "district") addRing(streets, outline);
  }
  const roads = new Path2D();
  for (const { points } of [...grounds.roads, ...(surroundings?.roads ?? [])]) addLine(roads, points);
  const yards = new Path2D();
  for (const { outline } of city) {
    const [x, y] = meanOf(outline);
    const [corner] = outline;
    if (draw() < 0.3) continue;
    // Beside the house, where its neighbours leave a gap.
    const at = [x + 1.25 * (corner![0] - x), y + 1.25 * (corner![1] - y)] as const;
    addLine(yards, [at, [at[0] + 0.5, at[1]]]);
  }

  surface.globalCompositeOperation = "lighter";
  for (const [width, brightness] of LIGHT) {
    surface.strokeStyle = `rgba(255,255,255,${brightness})`;
    surface.lineWidth = width;
    // Dashes without a length are round dots.
    surface.setLineDash([0, BETWEEN_LAMPS.street]);
    surface.stroke(streets);
    surface.setLineDash([0, BETWEEN_LAMPS.road]);
    surface.lineWidth = 1.6 * width;
    surface.stroke(roads);
    surface.lineWidth = width;
    surface.setLineDash([]);
    surface.stroke(yards);
  }
  surface.globalCompositeOperation = "source-over";
  for (const water of [...grounds.water, ...grounds.lakes]) surface.fill(water);
  return surface.canvas;
}
