// Where a circuit runs through a city, houses as high as streets are wide stand around it, and the highest of them downtown.

import type { Steps } from "../../js/scene/slices";
import { insidePolygon, meanOf, placeIn, rectanglePoints } from "./plane-shapes";
import { paintShadows, pathOf } from "./terrain-brushes";
import type { Country } from "./terrain-country";
import type { Woodland } from "./terrain-trees";
import type { Surface } from "./typography";
import type { CityBuilding, Draw, TerrainLayout } from "./venue";

const STREET = 2;
const LOT = { w: 21, h: 16 };
const HEIGHT = { usual: 4, downtown: 34, reach: 420 };

export function* planCity(
  { land, parcels, town }: Country,
  { contains }: Pick<TerrainLayout, "contains">,
  { isFree }: Woodland,
  draw: Draw,
): Steps<CityBuilding[]> {
  const city: CityBuilding[] = [];
  for (const { outline, angle, use } of parcels) {
    if (use !== "district") continue;
    const [x, y] = meanOf(outline);
    const frame = { x, y, angle };
    const radius = Math.max(...outline.map((corner) => Math.hypot(corner[0] - x, corner[1] - y)));
    for (let v = -radius; v < radius; v += LOT.h) {
      for (let u = -radius; u < radius; u += LOT.w) {
        const [atX, atY] = placeIn(frame, u, v);
        const size = { w: LOT.w - 3 - 7 * draw(), h: LOT.h - 3 - 5 * draw() };
        const building = rectanglePoints({ x: atX, y: atY, angle, ...size });
        const ground = rectanglePoints({ x: atX, y: atY, angle, ...size }, STREET);
        const central = Math.exp(-Math.hypot(atX - town.x, 1.6 * (atY - town.y)) / HEIGHT.reach);
        const height = HEIGHT.usual + 5 * draw() + HEIGHT.downtown * central * draw() ** 2.5;
        const tone = 0.66 + 0.3 * draw();
        // A circuit with a fence around it has no neighbours within.
        if (land !== "streets" && contains(atX, atY)) continue;
        if (draw() < 0.08 || !ground.every((corner) => insidePolygon(corner, outline))) continue;
        if (![...building, [atX, atY] as const].every((corner) => isFree(...corner))) continue;
        city.push({ outline: building, height, tone });
      }
    }
    yield;
  }
  return city;
}

/** Takes a few milliseconds. */
const HOUSES_AT_ONCE = 400;

/** Those that nobody sees stand up. */
export function* paintCity(surface: Surface, buildings: readonly CityBuilding[]): Steps {
  for (let i = 0; i < buildings.length; i += HOUSES_AT_ONCE) {
    yield;
    paintShadows(surface, buildings.slice(i, i + HOUSES_AT_ONCE));
  }
  for (const [i, { outline, tone }] of buildings.entries()) {
    if (i % HOUSES_AT_ONCE === 0) yield;
    const grey = Math.round(226 * tone);
    surface.fillStyle = `rgb(${grey}, ${grey}, ${grey - 6})`;
    surface.fill(pathOf(outline));
  }
}
