// Paints the country around a venue: its fields, lanes and hedges, its town, and the fields where spectators have parked.

import { createCanvas } from "../../js/scene/paint";
import { VENUE } from "./palette";
import { meanOf, rectanglePoints, type VenueRoad } from "./plane-shapes";
import {
  addLine,
  addRoof,
  type ColourPaths,
  colourPaths,
  paintShadows,
  parkCars,
  pathOf,
  placesAlong,
  SHADOW,
  type Standing,
} from "./terrain-brushes";
import type { Country, LandUse } from "./terrain-country";
import type { Woodland } from "./terrain-trees";
import { isWithin, type PlaneBounds, type PlanePoint } from "./track-layout";
import type { Surface } from "./typography";
import type { Draw } from "./venue";

const WORKED = new Set<LandUse>(["meadow", "corn", "stubble", "ploughed", "rape"]);

/** Machines leave their tracks in what grows, one as wide as the other. Cattle leave none. */
const TRACK_SPACINGS = [5, 7, 8];

export function paintFields(surface: Surface, { parcels }: Country, near: PlaneBounds): void {
  const tracks = TRACK_SPACINGS.map((spacing) => {
    const pen = createCanvas(spacing, spacing).getContext("2d")!;
    pen.fillStyle = VENUE.furrow;
    pen.fillRect(0, 0, spacing, 1);
    return surface.createPattern(pen.canvas, "repeat")!;
  });
  for (const { outline, use, tone, angle } of parcels) {
    const colours: readonly string[] = VENUE.land[use];
    const path = pathOf(outline);
    surface.fillStyle = colours[Math.floor(tone * colours.length)]!;
    surface.fill(path);
    if (!WORKED.has(use) || !isWithin(outline[0]!, near)) continue;
    const pattern = tracks[Math.floor(tone * 97) % tracks.length]!;
    pattern.setTransform(new DOMMatrix().rotate((angle * 180) / Math.PI));
    surface.fillStyle = pattern;
    surface.fill(path);
    surface.strokeStyle = VENUE.fieldEdge;
    surface.lineWidth = 2.4;
    surface.stroke(path);
  }
}

export function paintHedges(surface: Surface, { boundaries }: Country, near: PlaneBounds): void {
  const hedges = new Path2D();
  for (const { points, kind } of boundaries) {
    if (kind === "hedge" && isWithin(points[0]!, near)) addLine(hedges, points);
  }
  surface.lineWidth = 1.6;
  surface.strokeStyle = VENUE.hedge;
  surface.stroke(hedges);
}

/** Each wood has grown up in its own year. */
export function paintWoods(
  surface: Surface,
  { parcels }: Country,
  woods: Path2D,
  canopy: HTMLCanvasElement,
): void {
  surface.save();
  surface.translate(5 * SHADOW.x, 5 * SHADOW.y);
  surface.fillStyle = VENUE.shade;
  surface.fill(woods);
  surface.restore();
  const leaves = surface.createPattern(canopy, "repeat")!;
  // Pixel for pixel it is painted much faster.
  const { a: scale } = surface.getTransform();
  leaves.setTransform(new DOMMatrix().scale(1 / scale));
  surface.fillStyle = leaves;
  surface.fill(woods);
  for (const { outline, use, tone } of parcels) {
    if (use !== "wood") continue;
    surface.fillStyle =
      tone < 0.5
        ? `rgba(${VENUE.oldWood},${0.4 * (0.5 - tone)})`
        : `rgba(${VENUE.youngWood},${0.3 * (tone - 0.5)})`;
    surface.fill(pathOf(outline));
  }
}

export function paintLanes(surface: Surface, lanes: readonly VenueRoad[]): void {
  const path = new Path2D();
  for (const { points } of lanes) addLine(path, points);
  for (const [width, colour] of [
    [5.4, VENUE.verge],
    [2.6, VENUE.lane],
  ] as const) {
    surface.lineWidth = width;
    surface.strokeStyle = colour;
    surface.stroke(path);
  }
}

/** Returns the places for trees in the gardens. */
export function paintTown(
  surface: Surface,
  { parcels }: Country,
  { isFree }: Woodland,
  draw: Draw,
): PlanePoint[] {
  const roofs = colourPaths();
  const houses: Standing[] = [];
  const gardens = parcels
    .filter(({ use }) => use === "town")
    .flatMap(({ outline }) => buildBlock(outline, { houses, roofs, isFree, draw }));
  paintShadows(surface, houses);
  roofs.paint(surface);
  return gardens;
}

/** Houses in rows along the streets around a block, with their gardens behind them. */
function buildBlock(
  outline: readonly PlanePoint[],
  {
    houses,
    roofs,
    isFree,
    draw,
  }: { houses: Standing[]; roofs: ColourPaths; isFree: Woodland["isFree"]; draw: Draw },
): PlanePoint[] {
  const [middleX, middleY] = meanOf(outline);
  const street = placesAlong([...outline, outline[0]!], 10.5);
  return street.slice(1).flatMap(([x, y], i): PlanePoint[] => {
    const away = Math.hypot(middleX - x, middleY - y);
    if (draw() < 0.1 || away < 14) return [];
    const [inX, inY] = [(middleX - x) / away, (middleY - y) / away];
    const angle = Math.atan2(y - street[i]![1], x - street[i]![0]);
    const depth = 7 + 2 * draw();
    const house = {
      x: x + inX * depth,
      y: y + inY * depth,
      angle,
      w: 5.5 + 3 * draw(),
      h: 4.4 + 1.6 * draw(),
    };
    if (!isFree(house.x, house.y)) return [];
    houses.push({ outline: rectanglePoints(house), height: 3 });
    addRoof(roofs, house, draw());
    return [[house.x + 7 * inX + 4 * draw(), house.y + 6 * inY + 4 * draw()]];
  });
}

export function paintParking(surface: Surface, { parcels }: Country, { isFree }: Woodland, draw: Draw): void {
  const cars = colourPaths();
  for (const { outline, use, angle } of parcels) {
    if (use === "parking") parkCars(cars, outline, angle, draw, isFree);
  }
  cars.paint(surface);
}

/** Where trees stand along lanes and in hedges. */
export function hedgeTrees({ land, boundaries }: Country, draw: Draw): PlanePoint[] {
  const bare = land === "dry" ? 0.88 : 0.4;
  return boundaries.flatMap(({ points, kind }): PlanePoint[] => {
    const isLane = kind === "lane";
    if (draw() < (isLane ? 0.7 : 0.3)) return [];
    const aside = isLane ? 4.5 : 0;
    return placesAlong(points, isLane ? 9 : 5).flatMap(([x, y]): PlanePoint[] =>
      draw() < bare ? [] : [[x + aside + 1.5 * draw(), y - 0.6 * aside + 1.5 * draw()]],
    );
  });
}
