// The country around a venue whose own grounds are drawn: roads that lead away from its gates, farms and yards along them, woods
// and fields. The houses take their outlines from the venue's own, so that both look like one place.

import { clamp } from "../../js/scene/numbers";
import { GROUND } from "./palette";
import {
  insidePolygon,
  meanOf,
  placeIn,
  polylineDistance,
  rectanglePoints,
  roadClearance,
  smoothPath,
  type VenueRoad,
} from "./plane-shapes";
import { pathOf, standingPaths } from "./terrain-brushes";
import type { TrackScenery } from "./terrain-layers";
import { seededRandom } from "./terrain-layout";
import { MAP_BOUNDS, type PlanePoint } from "./track-layout";
import type { Surface } from "./typography";
import type { Draw, TerrainLayout, VenueCircuit } from "./venue";

export interface FootprintTemplate {
  /** One unit long, around its middle. */
  points: PlanePoint[];
  /** How deep it is for its length. */
  aspect: number;
}

interface SurroundingsBuilding {
  outline: PlanePoint[];
  height: number;
}

interface Tree {
  x: number;
  y: number;
  radius: number;
  /** The sun reaches its crown. */
  isLit: boolean;
}

interface Field {
  x: number;
  y: number;
  w: number;
  h: number;
  angle: number;
  tone: number;
}

export interface Surroundings {
  roads: VenueRoad[];
  /** Paved, with four corners. */
  lots: PlanePoint[][];
  buildings: SurroundingsBuilding[];
  woods: Tree[][];
  fields: Field[];
  /** Of the venue's grounds. */
  centre: PlanePoint;
}

const ACCESS_ROADS = 6;
const SECTORS = 36;
const MOST_WOODS = 34;
const FIELDS = 130;
const CELL = 40;
const [LEFT, TOP, RIGHT, BOTTOM] = MAP_BOUNDS;

export function footprintTemplates({ buildings }: Pick<TrackScenery, "buildings">): FootprintTemplate[] {
  const templates = buildings.slice(0, 60).flatMap(({ outline }) => {
    if (outline.length > 48) return [];
    const [middleX, middleY] = meanOf(outline);
    let [xx, xy, yy] = [0, 0, 0];
    for (const [x, y] of outline) {
      xx += (x - middleX) ** 2;
      xy += (x - middleX) * (y - middleY);
      yy += (y - middleY) ** 2;
    }
    const angle = -Math.atan2(2 * xy, xx - yy) / 2;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const turned = outline.map(([x, y]): PlanePoint => {
      const [u, v] = [x - middleX, y - middleY];
      return [u * cos - v * sin, u * sin + v * cos];
    });
    const [across, down] = [0, 1].map((axis) => {
      const values = turned.map((point) => point[axis]!);
      const [from, to] = [Math.min(...values), Math.max(...values)];
      return { size: to - from, middle: (from + to) / 2 };
    });
    const [w, h] = [across!.size, down!.size];
    if (w < 4 || h < 2.5 || w / h > 9) return [];
    const points = turned.map(([x, y]): PlanePoint => [(x - across!.middle) / w, (y - down!.middle) / w]);
    return [{ points, aspect: h / w }];
  });
  if (templates.length > 0) return templates;
  return [0.6, 0.4].map((aspect) => ({ points: rectanglePoints({ x: 0, y: 0, w: 1, h: aspect }), aspect }));
}

/** While it is being settled. The order of the draws is part of it: another one would build other farms. */
interface Country {
  draw: Draw;
  /** The venue's grounds. */
  estate: PlanePoint[];
  centre: PlanePoint;
  templates: FootprintTemplate[];
  occupied: Occupancy;
  roads: VenueRoad[];
  farmTracks: VenueRoad[];
  lots: PlanePoint[][];
  buildings: SurroundingsBuilding[];
}

/** Past the grounds on all sides, one near and one far. */
const RING_ROADS = [
  { offset: 165, jitter: 70, width: 4.6 },
  { offset: 560, jitter: 230, width: 4.2 },
];

export function createSurroundings(
  { points }: VenueCircuit,
  scenery: TrackScenery,
  { estate }: Pick<TerrainLayout, "estate">,
): Surroundings {
  const country: Country = {
    draw: seededRandom(points),
    estate,
    centre: meanOf(estate),
    templates: footprintTemplates(scenery),
    occupied: occupancy(),
    roads: [],
    farmTracks: [],
    lots: [],
    buildings: [],
  };
  const { roads, farmTracks, lots, buildings, centre } = country;
  const accessRoads = accessPoints(country, scenery).map((gate) => accessRoad(country, gate));
  roads.push(...accessRoads);
  for (const ring of RING_ROADS) roads.push(ringRoad(country, ring));
  for (const road of accessRoads) settleAlong(country, road);
  // Their own houses may stand closer to them than to other roads.
  roads.push(...farmTracks);
  const woods = plantWoods(country);
  return { roads, lots, buildings, woods, fields: layFields(country), centre };
}

function isOnMap(x: number, y: number, margin: number): boolean {
  return x > LEFT + margin && x < RIGHT - margin && y > TOP + margin && y < BOTTOM - margin;
}

function fromEstate({ estate }: Country, x: number, y: number): number {
  return polylineDistance(x, y, estate, true);
}

function isClear(country: Country, x: number, y: number, room: number): boolean {
  const isOutside = isOnMap(x, y, 20) && !insidePolygon([x, y], country.estate);
  return isOutside && fromEstate(country, x, y) > room;
}

/** Where somebody who goes straight on from the middle leaves the grounds. */
function exitTowards({ centre, estate }: Country, angle: number): PlanePoint {
  const [x, y] = centre;
  const at = (distance: number) => placeIn({ x, y, angle }, distance, 0);
  let distance = 20;
  while (distance < 2400 && insidePolygon(at(distance), estate)) distance += 6;
  return at(distance);
}

// ---- Roads

function accessRoad(country: Country, { angle, point }: Gate): VenueRoad {
  const { draw } = country;
  const start = point ?? exitTowards(country, angle);
  const gate = { x: start[0], y: start[1], angle };
  const way = [start];
  let drift = 0;
  for (let distance = 130; distance < 4200; distance += 170 + 90 * draw()) {
    drift += 110 * (draw() - 0.5);
    const place = placeIn(gate, distance, drift);
    way.push(place);
    if (!isOnMap(...place, -160)) break;
  }
  return { points: smoothPath(way, false, Math.max(40, 26 * way.length)), width: 5.4 };
}

function ringRoad(country: Country, { offset, jitter, width }: (typeof RING_ROADS)[number]): VenueRoad {
  const ring = Array.from({ length: 22 }, (_, k): PlanePoint => {
    const angle = (2 * Math.PI * k) / 22;
    const [x, y] = exitTowards(country, angle);
    return placeIn({ x, y, angle }, offset + jitter * (country.draw() - 0.5), 0);
  });
  return { points: smoothPath(ring, true, 180), width, closed: true };
}

// ---- Houses

/** Yards and farms, and fewer of them the further out the road leads. */
function settleAlong(country: Country, { points: road }: VenueRoad): void {
  const { draw } = country;
  let travelled = 0;
  let nextStop = 45 + 40 * draw();
  for (let i = 1; i < road.length - 1; i++) {
    const [[beforeX, beforeY], [x, y], [afterX, afterY]] = [road[i - 1]!, road[i]!, road[i + 1]!];
    travelled += Math.hypot(x - beforeX, y - beforeY);
    if (travelled < nextStop) continue;
    const remoteness = Math.min(1, fromEstate(country, x, y) / 1100);
    nextStop = travelled + 52 + 52 * draw() + 120 * remoteness;
    if (!isClear(country, x, y, 40)) continue;
    const heading = Math.atan2(afterY - beforeY, afterX - beforeX);
    const side = draw() < 0.5 ? -1 : 1;
    const away = [-side * Math.sin(heading), side * Math.cos(heading)] as const;
    const what = draw();
    if (what < 0.18 + 0.4 * remoteness) continue;
    if (what < 0.52 + 0.15 * remoteness) addLot(country, [x, y], heading, away);
    else addFarmTrack(country, [x, y], away);
  }
}

function addLot(country: Country, [x, y]: PlanePoint, angle: number, away: readonly [number, number]): void {
  const { draw, occupied, lots } = country;
  const w = 58 + 74 * draw();
  const h = 36 + 44 * draw();
  const lot = { x: x + away[0] * (h / 2 + 9), y: y + away[1] * (h / 2 + 9), w, h, angle };
  const radius = Math.max(w, h) / 2;
  if (!isClear(country, lot.x, lot.y, 36 + h / 2) || !occupied.isFree(lot.x, lot.y, radius)) return;
  lots.push(rectanglePoints(lot));
  const count = 1 + Math.floor(3 * draw());
  for (let k = 0; k < count; k++) {
    const u = (((k - (count - 1) / 2) * w) / count) * 0.86;
    const v = 0.3 * h * (draw() - 0.5);
    const size = Math.min((0.7 * w) / count, 22 + 24 * draw());
    build(country, placeIn(lot, u, v), angle, size);
  }
  occupied.take(lot.x, lot.y, radius);
}

function addFarmTrack(country: Country, [x, y]: PlanePoint, [awayX, awayY]: readonly [number, number]): void {
  const { draw, farmTracks } = country;
  const length = 70 + 130 * draw();
  const bend = 36 * (draw() - 0.5);
  const at = (share: number): PlanePoint => {
    const aside = bend * Math.sin(share * Math.PI);
    return [x + share * length * awayX - aside * awayY, y + share * length * awayY + aside * awayX];
  };
  const way = Array.from({ length: 9 }, (_, i) => at(i / 8));
  if (!way.every(([wayX, wayY]) => isClear(country, wayX, wayY, 30))) return;
  farmTracks.push({ points: way, width: 3 });
  const heading = Math.atan2(awayY, awayX);
  for (let s = 15; s < length - 4; s += 15 + 10 * draw()) {
    for (const side of [-1, 1]) {
      if (draw() < 0.22) continue;
      const [atX, atY] = at(s / length);
      const offset = side * (10 + 4 * draw());
      const turned = heading + 0.12 * (draw() - 0.5);
      const size = 10 + 10 * draw();
      build(country, placeIn({ x: atX, y: atY, angle: heading }, 0, offset), turned, size);
    }
  }
}

/** One of the venue's own outlines, if there is room for it. */
function build(country: Country, [x, y]: PlanePoint, angle: number, size: number): void {
  const { draw, templates, occupied, roads, buildings } = country;
  const { points: outline, aspect } = templates[Math.floor(draw() * templates.length)]!;
  const depth = size * clamp(aspect, 0.32, 0.8);
  const radius = 0.55 * size;
  if (!isClear(country, x, y, 26 + radius)) return;
  if (!occupied.isFree(x, y, radius, 1.5)) return;
  if (roadClearance(roads, x, y) < 0.7 * radius + 1.5) return;
  const deeper = depth / aspect;
  buildings.push({
    outline: outline.map(([u, v]) => placeIn({ x, y, angle }, u * size, v * deeper)),
    height: 2.6 + 3 * draw() + 0.05 * size,
  });
  occupied.take(x, y, radius);
}

// ---- Woods and fields

function plantWoods(country: Country): Tree[][] {
  const { draw, roads, occupied } = country;
  const woods: Tree[][] = [];
  for (let attempt = 0; attempt < 220 && woods.length < MOST_WOODS; attempt++) {
    const x = LEFT + draw() * (RIGHT - LEFT);
    const y = TOP + draw() * (BOTTOM - TOP);
    if (!isClear(country, x, y, 60) || roadClearance(roads, x, y) < 34) continue;
    if (!occupied.isFree(x, y, 70)) continue;
    woods.push(
      treesAround([x, y], draw).filter(
        (tree) =>
          isClear(country, tree.x, tree.y, 34 + tree.radius) &&
          roadClearance(roads, tree.x, tree.y) > 0.6 * tree.radius,
      ),
    );
  }
  return woods;
}

function treesAround([x, y]: PlanePoint, draw: Draw): Tree[] {
  const count = 16 + Math.floor(16 * draw());
  const squash = 0.55 + 0.5 * draw();
  const angle = Math.PI * draw();
  return Array.from({ length: count }, (): Tree => {
    const around = 2 * Math.PI * draw();
    const distance = 95 * Math.sqrt(draw());
    const [u, v] = [distance * Math.cos(around), distance * Math.sin(around) * squash];
    const [treeX, treeY] = placeIn({ x, y, angle }, u, v);
    return { x: treeX, y: treeY, radius: 8 + 17 * draw(), isLit: draw() < 0.4 };
  });
}

function layFields({ draw }: Country): Field[] {
  return Array.from({ length: FIELDS }, (_, k) => ({
    x: LEFT + draw() * (RIGHT - LEFT),
    y: TOP + draw() * (BOTTOM - TOP),
    w: 110 + 260 * draw(),
    h: 60 + 150 * draw(),
    angle: 0.6 * (draw() - 0.5) + (k % 2 === 0 ? 0.1 * Math.PI : 0),
    tone: k % 4,
  }));
}

/** First the land, then what is built on it: other layers of the picture lie between them. */
export function paintSurroundings(
  surface: Surface,
  { roads, lots, buildings, woods, fields }: Surroundings,
  { paving, pass }: { paving: string; pass: "land" | "built" },
): void {
  surface.lineJoin = surface.lineCap = "round";
  if (pass === "land") {
    paintFields(surface, fields);
    surface.fillStyle = GROUND.crown;
    surface.fill(crownPath(woods));
    const lit = new Path2D();
    for (const { x, y, radius } of woods.flat().filter((tree) => tree.isLit)) {
      addEllipse(lit, x + 0.1 * radius, y + 0.1 * radius, 0.6 * radius, 0.5 * radius);
    }
    surface.fillStyle = GROUND.litCrown;
    surface.fill(lit);
    return;
  }
  surface.fillStyle = surface.strokeStyle = paving;
  for (const lot of lots) surface.fill(pathOf(lot));
  for (const { points, width, closed = false } of roads) {
    surface.lineWidth = width;
    surface.stroke(pathOf(points, closed));
  }
  const { shadows, roofs } = standingPaths(buildings);
  surface.fillStyle = GROUND.shade;
  surface.fill(shadows);
  surface.fillStyle = GROUND.roof;
  surface.fill(roofs);
}

function paintFields(surface: Surface, fields: readonly Field[]): void {
  for (const { x, y, w, h, angle, tone } of fields) {
    surface.save();
    surface.translate(x, y);
    surface.rotate(angle);
    surface.fillStyle = GROUND.fieldTones[tone]!;
    const corners = [
      [-w / 2, -h / 2],
      [0.47 * w, -0.42 * h],
      [w / 2, 0.52 * h],
      [-0.45 * w, h / 2],
    ] as const;
    surface.fill(pathOf(corners));
    surface.restore();
  }
}

function crownPath(woods: readonly Tree[][]): Path2D {
  const crowns = new Path2D();
  for (const { x, y, radius } of woods.flat()) addEllipse(crowns, x, y, radius, 0.82 * radius);
  return crowns;
}

function addEllipse(path: Path2D, x: number, y: number, width: number, height: number): void {
  path.moveTo(x + width, y);
  path.ellipse(x, y, width, height, 0, 0, 2 * Math.PI);
}

interface Gate {
  angle: number;
  /** Where the drawn roads end. */
  point?: PlanePoint;
}

/** Where roads leave the grounds: at the ends of drawn ones if there are any, and otherwise spread around. */
function accessPoints(country: Country, scenery: TrackScenery): Gate[] {
  const { draw } = country;
  const gates = gatesOfDrawnRoads(country, scenery);
  if (gates.length === 0) gates.push({ angle: 2 * Math.PI * draw() });
  while (gates.length < ACCESS_ROADS) {
    gates.push({ angle: middleOfWidestGap(gates) + 0.2 * (draw() - 0.5) });
  }
  return gates;
}

function gatesOfDrawnRoads(country: Country, scenery: TrackScenery): Gate[] {
  const [middleX, middleY] = country.centre;
  const gates: Gate[] = [];
  for (const point of roadEnds(country, scenery)) {
    const angle = Math.atan2(point[1] - middleY, point[0] - middleX);
    const isApart = gates.every((gate) => {
      const between = Math.abs(gate.angle - angle) % (2 * Math.PI);
      return Math.min(between, 2 * Math.PI - between) > 0.72;
    });
    if (gates.length < ACCESS_ROADS && isApart) gates.push({ angle, point });
  }
  return gates;
}

/** At most one in each direction, those nearest to the edge of the grounds first. */
function roadEnds(country: Country, scenery: TrackScenery): PlanePoint[] {
  const [middleX, middleY] = country.centre;
  const sectors = Array.from({ length: SECTORS }, () => ({
    gap: Number.POSITIVE_INFINITY,
    point: [0, 0] as PlanePoint,
    away: 0,
  }));
  const weigh = ([x, y]: readonly [number, number]) => {
    const isInside = insidePolygon([x, y], country.estate);
    const distance = fromEstate(country, x, y);
    if (!isInside && distance > 160) return;
    const turn = Math.atan2(y - middleY, x - middleX) / (2 * Math.PI);
    const sector = sectors[Math.floor((turn < 0 ? turn + 1 : turn) * SECTORS) % SECTORS]!;
    const gap = isInside ? distance : 0;
    const away = Math.hypot(x - middleX, y - middleY);
    if (gap > sector.gap || (gap === sector.gap && away <= sector.away)) return;
    sector.gap = gap;
    sector.point = [x, y];
    sector.away = away;
  };
  for (const ring of [...scenery.pavement, ...scenery.bridges].flatMap(({ rings }) => rings)) {
    const step = ring.length < 64 ? 1 : 3;
    for (let i = 0; i < ring.length; i += step) weigh(ring[i]!);
  }
  const near = sectors.filter(({ gap }) => gap < 115).sort((one, other) => one.gap - other.gap);
  return near.map(({ point }) => point);
}

function middleOfWidestGap(gates: readonly Gate[]): number {
  const angles = gates.map(({ angle }) => angle).sort((one, other) => one - other);
  let widest = { from: 0, size: Number.NEGATIVE_INFINITY };
  for (const [i, from] of angles.entries()) {
    const size = (angles[i + 1] ?? angles[0]! + 2 * Math.PI) - from;
    if (size > widest.size) widest = { from, size };
  }
  return widest.from + widest.size / 2;
}

interface Occupancy {
  take(x: number, y: number, radius: number): void;
  isFree(x: number, y: number, radius: number, gap?: number): boolean;
}

function occupancy(): Occupancy {
  const cells = new Map<string, [x: number, y: number, radius: number][]>();
  const cellOf = (value: number) => Math.floor(value / CELL);
  return {
    take(x, y, radius) {
      const key = `${cellOf(x)}:${cellOf(y)}`;
      const cell = cells.get(key);
      if (cell) cell.push([x, y, radius]);
      else cells.set(key, [[x, y, radius]]);
    },
    isFree(x, y, radius, gap = 0) {
      for (let column = cellOf(x) - 1; column <= cellOf(x) + 1; column++) {
        for (let row = cellOf(y) - 1; row <= cellOf(y) + 1; row++) {
          const isTaken = cells
            .get(`${column}:${row}`)
            ?.some(([takenX, takenY, taken]) => Math.hypot(takenX - x, takenY - y) < radius + gap + taken);
          if (isTaken) return false;
        }
      }
      return true;
    },
  };
}
