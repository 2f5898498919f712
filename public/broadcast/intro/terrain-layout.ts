// Plans the ground of a circuit's venue: how far it reaches and, where nobody has drawn the real one, what stands on it. All of it
// follows from the circuit's points alone, so that two pages, and tonight's replay, show the same houses.

import { CatmullRomCurve3, Vector3 } from "three";
import { clamp, mix, rng } from "../../js/scene/numbers";
import type { CityBuilding } from "./terrain-city";
import type { TrackScenery } from "./terrain-layers";
import type { TreePlace } from "./terrain-trees";
import {
  boundsOf,
  type FittedCircuit,
  MAP_BOUNDS,
  PARK_MARGIN,
  type PlaneBounds,
  type PlanePoint,
  pointAlong,
} from "./track-layout";

type Points = readonly (readonly [number, number])[];
export type VenueCircuit = Pick<FittedCircuit, "points" | "arc"> & { turns?: Points };

export interface VenueRect {
  /** Its middle. */
  x: number;
  y: number;
  w: number;
  h: number;
  angle?: number;
}

export interface VenueRoad {
  points: PlanePoint[];
  width: number;
  /** Leads into the grounds. */
  service?: true;
  closed?: true;
}

export type BuildingKind = "pavilion" | "garages" | "lookout" | "stand" | "house" | "cottage" | "hall";
export interface VenueBuilding extends VenueRect {
  z: number;
  angle: number;
  kind: BuildingKind;
  /** How bright its walls are. */
  shade: number;
  /** The side of the circuit on which it stands. */
  sign?: Side;
}

export interface PavedArea extends VenueRect {
  kind: "court" | "apron" | "stand" | "industrial";
  angle: number;
}

export interface Paddock extends VenueRect {
  angle: number;
  sign: Side;
}

export interface TerrainLayout {
  /** The venue's own grounds. */
  estate: PlanePoint[];
  bounds: PlaneBounds;
  contains(x: number, y: number): boolean;
  /** To the middle of the road. */
  distance(x: number, y: number): number;
  roads: VenueRoad[];
  buildings: VenueBuilding[];
  paved: PavedArea[];
  paddock: Paddock | null;
  stands: VenueBuilding[];
  courts: PavedArea[];
  /** The real venue is drawn, and nothing needs to be made up on its grounds. */
  official?: true;
  /** The houses of the city around the circuit, if there is one. */
  city?: CityBuilding[];
  /** Those that stand up near the circuit. */
  trees?: TreePlace[];
  surroundingCounts?: { roads: number; buildings: number; lots: number; woods: number };
}

type Side = 1 | -1;
type Draw = () => number;

/** The same numbers for the same circuit. */
export function seededRandom(points: Points): Draw {
  let state = 2_166_136_261;
  for (let i = 0; i < points.length; i += 17) {
    for (const coordinate of points[i]!) {
      state = Math.imul(state ^ Math.round(coordinate * 100), 16_777_619);
    }
  }
  return rng(state);
}

export function insidePolygon([x, y]: readonly [number, number], polygon: Points): boolean {
  let isInside = false;
  for (let i = 0, j = polygon.length - 1; i < polygon.length; j = i++) {
    const [fromX, fromY] = polygon[i]!;
    const [toX, toY] = polygon[j]!;
    if (fromY > y !== toY > y && x < ((toX - fromX) * (y - fromY)) / (toY - fromY) + fromX) {
      isInside = !isInside;
    }
  }
  return isInside;
}

export function polylineDistance(x: number, y: number, points: Points, closed = false): number {
  let least = Number.POSITIVE_INFINITY;
  let from = closed ? points.at(-1) : points[0];
  for (let i = closed ? 0 : 1; i < points.length; i++) {
    const to = points[i]!;
    const [alongX, alongY] = [to[0] - from![0], to[1] - from![1]];
    const [awayX, awayY] = [x - from![0], y - from![1]];
    const share = (awayX * alongX + awayY * alongY) / (alongX * alongX + alongY * alongY || 1);
    const nearest = clamp(share);
    const [offX, offY] = [awayX - nearest * alongX, awayY - nearest * alongY];
    const squared = offX * offX + offY * offY;
    if (squared < least) least = squared;
    from = to;
  }
  return Math.sqrt(least);
}

/** One point more than samples, unless the path is closed. */
export function smoothPath(points: Points, closed = false, samples = 100): PlanePoint[] {
  const curve = new CatmullRomCurve3(
    points.map(([x, y]) => new Vector3(x, y, 0)),
    closed,
  );
  const path = curve.getPoints(samples).map(({ x, y }): PlanePoint => [x, y]);
  if (closed) path.pop();
  return path;
}

/** From a place in the rectangle's own directions, or a road's, to the plane. */
export function placeIn(
  { x, y, angle = 0 }: Pick<VenueRect, "x" | "y" | "angle">,
  u: number,
  v: number,
): PlanePoint {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return [x + u * cos - v * sin, y + u * sin + v * cos];
}

export function rectanglePoints(rect: VenueRect, pad = 0): PlanePoint[] {
  const [u, v] = [rect.w / 2 + pad, rect.h / 2 + pad];
  return [placeIn(rect, -u, -v), placeIn(rect, u, -v), placeIn(rect, u, v), placeIn(rect, -u, v)];
}

export function rectContains(x: number, y: number, rect: VenueRect, pad = 0): boolean {
  const { angle = 0 } = rect;
  const [offX, offY] = [x - rect.x, y - rect.y];
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return (
    Math.abs(offX * cos + offY * sin) < rect.w / 2 + pad &&
    Math.abs(-offX * sin + offY * cos) < rect.h / 2 + pad
  );
}

const ESTATE_SIDES = 16;

/** The grounds around all those points: sixteen fences, none of them at the same distance. */
export function circuitEstate(points: Points, extra: Points = []): PlanePoint[] {
  const all = extra.length > 0 ? [...points, ...extra] : points;
  const [left, top, right, bottom] = boundsOf(all, 250);
  let estate: PlanePoint[] = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ];
  for (let side = 0; side < ESTATE_SIDES; side++) {
    const angle = (side * 2 * Math.PI) / ESTATE_SIDES;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const margin = PARK_MARGIN + 30 + 10 * Math.sin(3 * angle + 0.3) + 8 * Math.sin(5 * angle - 1);
    let limit = Number.NEGATIVE_INFINITY;
    for (const [x, y] of all) limit = Math.max(limit, x * cos + y * sin);
    limit += margin;
    estate = estate.flatMap((from, i) => {
      const to = estate[(i + 1) % estate.length]!;
      const beyond = from[0] * cos + from[1] * sin - limit;
      const nextBeyond = to[0] * cos + to[1] * sin - limit;
      const kept: PlanePoint[] = beyond <= 0 ? [from] : [];
      if (beyond <= 0 !== nextBeyond <= 0) {
        const share = beyond / (beyond - nextBeyond);
        kept.push([mix(from[0], to[0], share), mix(from[1], to[1], share)]);
      }
      return kept;
    });
  }
  return estate;
}

/** What of the real venue lies furthest out, and is still near the circuit. */
function sceneryGrounds({ points }: VenueCircuit, scenery: TrackScenery): PlanePoint[] {
  const directions = Array.from({ length: 32 }, (_, i) => {
    const angle = (i * Math.PI) / 16;
    return {
      cos: Math.cos(angle),
      sin: Math.sin(angle),
      best: Number.NEGATIVE_INFINITY,
      point: undefined as PlanePoint | undefined,
    };
  });
  const [left, top, right, bottom] = boundsOf(points, 150);
  const reach = (ring: Points) => {
    for (const [x, y] of ring) {
      if (x <= left || x >= right || y <= top || y >= bottom) continue;
      for (const direction of directions) {
        const along = x * direction.cos + y * direction.sin;
        if (along <= direction.best) continue;
        direction.best = along;
        direction.point = [x, y];
      }
    }
  };
  for (const { rings } of [...scenery.pavement, ...scenery.bridges, ...scenery.inactive])
    rings.forEach(reach);
  for (const { outline } of scenery.buildings) reach(outline);
  scenery.pit.forEach(reach);
  return directions.flatMap(({ point }) => (point ? [point] : []));
}

/** Those on the venue's own grounds. */
export function venueBuildings(
  { buildings }: TrackScenery,
  { contains }: Pick<TerrainLayout, "contains">,
): TrackScenery["buildings"] {
  return buildings.filter(({ outline }) => contains(...meanOf(outline)));
}

export function meanOf(points: Points): PlanePoint {
  let [x, y] = [0, 0];
  for (const point of points) {
    x += point[0];
    y += point[1];
  }
  return [x / points.length, y / points.length];
}

export function createTerrainLayout(
  circuit: VenueCircuit,
  scenery: TrackScenery | null = null,
): TerrainLayout {
  const { points } = circuit;
  const estate = circuitEstate(points, scenery ? sceneryGrounds(circuit, scenery) : []);
  const layout: TerrainLayout = {
    estate,
    bounds: boundsOf(estate),
    contains: (x, y) => insidePolygon([x, y], estate),
    distance: (x, y) => polylineDistance(x, y, points, true),
    roads: [],
    buildings: [],
    paved: [],
    paddock: null,
    stands: [],
    courts: [],
  };
  if (scenery) return { ...layout, official: true };

  const draw = seededRandom(points);
  const mainRoads = planMainRoads(layout.bounds);
  layout.roads.push(...mainRoads);
  layout.paddock = findPaddock(circuit, layout);
  addCourts(layout, mainRoads, draw);
  if (layout.paddock) addPaddock(layout, layout.paddock, mainRoads);
  addStands(layout, points, draw);
  for (const [i, road] of mainRoads.entries()) addVillages(layout, road, i % 2 === 0, draw);
  layout.buildings = clearedBuildings(layout);
  return layout;
}

/** Past all four sides of the estate, each from one edge of the map to the other. */
function planMainRoads([left, top, right, bottom]: TerrainLayout["bounds"]): VenueRoad[] {
  const middle = (left + right) / 2;
  const [west, north, east, south] = MAP_BOUNDS;
  const roads: [width: number, ...PlanePoint[]][] = [
    [
      7,
      [west, top - 200],
      [left - 170, top - 80],
      [middle, top - 45],
      [right + 250, top - 105],
      [east, top - 370],
    ],
    [
      6,
      [west, bottom + 320],
      [left - 170, bottom + 80],
      [middle, bottom + 54],
      [right + 210, bottom + 165],
      [east, bottom + 70],
    ],
    [5, [left - 320, north], [left - 120, top - 75], [left - 110, bottom + 75], [left + 10, south]],
    [5, [right + 540, north], [right + 100, top - 85], [right + 125, bottom + 115], [right + 110, south]],
  ];
  return roads.map(([width, ...places]) => ({ points: smoothPath(places, false, 72), width }));
}

/** On free ground, and nowhere closer to the circuit than the clearance. */
function fits(layout: TerrainLayout, rect: VenueRect, clearance = 18, isInside = true): boolean {
  const corners = rectanglePoints(rect, 3);
  if (isInside && !corners.every(([x, y]) => layout.contains(x, y))) return false;
  if (layout.distance(rect.x, rect.y) <= clearance) return false;
  return corners.every((from, i) => {
    const to = corners[(i + 1) % corners.length]!;
    const steps = Math.floor(apart(from, to) / 8);
    for (let step = 0; step <= steps; step++) {
      const share = step / (steps || 1);
      if (layout.distance(mix(from[0], to[0], share), mix(from[1], to[1], share)) < clearance) return false;
    }
    return true;
  });
}

function apart([x, y]: readonly [number, number], [otherX, otherY]: readonly [number, number]): number {
  return Math.hypot(otherX - x, otherY - y);
}

/** Beside the start line, as wide as there is room. */
function findPaddock(circuit: VenueCircuit, layout: TerrainLayout): Paddock | null {
  for (const w of [196, 156, 124, 92, 66]) {
    for (const lap of [0, 0.012, 0.988, 0.026, 0.974]) {
      const [before, middle, after] = [-0.012, 0, 0.012].map((step) => pointAlong(circuit, lap + step));
      const angle = Math.atan2(after![1] - before![1], after![0] - before![0]);
      for (const sign of [1, -1] as const) {
        for (const offset of [45, 60, 78]) {
          const [x, y] = placeIn({ x: middle![0], y: middle![1], angle }, 0, offset * sign);
          const paddock = { x, y, w, h: 60, angle, sign };
          if (fits(layout, paddock, 17)) return paddock;
        }
      }
    }
  }
  return null;
}

function nearestOn({ points }: VenueRoad, place: PlanePoint): PlanePoint {
  let nearest = points[0]!;
  for (const point of points) if (apart(point, place) < apart(nearest, place)) nearest = point;
  return nearest;
}

const MOST_COURTS = 3;

/** Service yards at the fence, each with a road to the outside. */
function addCourts(layout: TerrainLayout, [north, south]: readonly VenueRoad[], draw: Draw): void {
  const ring = layout.estate.flatMap((from, i) => {
    const to = layout.estate[(i + 1) % layout.estate.length]!;
    const steps = Math.floor(apart(from, to) / 24);
    return Array.from(
      { length: steps },
      (_, step): PlanePoint => [mix(from[0], to[0], step / steps), mix(from[1], to[1], step / steps)],
    );
  });
  for (let i = 7; i < ring.length && layout.courts.length < MOST_COURTS; i += 17) {
    const [before, after] = [ring.at(i - 2)!, ring[(i + 2) % ring.length]!];
    const angle = Math.atan2(after[1] - before[1], after[0] - before[0]);
    const fence = { x: ring[i]![0], y: ring[i]![1], angle };
    const [x, y] = placeIn(fence, 0, 20);
    const court: PavedArea = { x, y, w: 75 + 37 * draw(), h: 48 + 16 * draw(), angle, kind: "court" };
    if (!fits(layout, court, 28, false)) continue;
    if (layout.courts.some((other) => apart([other.x, other.y], [x, y]) < 265)) continue;
    if (layout.paddock && apart([layout.paddock.x, layout.paddock.y], [x, y]) < 180) continue;
    const gate = placeIn(fence, 0, -15);
    const ways = [nearestOn(north!, gate), nearestOn(south!, gate)];
    const exit = apart(ways[1]!, gate) < apart(ways[0]!, gate) ? ways[1]! : ways[0]!;
    const way = smoothPath([[x, y], gate, exit], false, 64);
    if (way.some((point) => layout.distance(...point) < 25)) continue;
    layout.roads.push({ points: way, width: 4.5, service: true });
    layout.courts.push(court);
    layout.paved.push(court);
    for (const [u, v, w, h, z] of [
      [-0.16, -0.2, 0.62, 0.26, 5],
      [0.36, 0.2, 0.14, 0.37, 7],
    ] as const) {
      const [atX, atY] = placeIn(court, u * court.w, v * court.h);
      layout.buildings.push({
        x: atX,
        y: atY,
        w: w * court.w,
        h: h * court.h,
        z,
        angle,
        kind: "pavilion",
        shade: 0.96,
      });
    }
  }
}

function addPaddock(layout: TerrainLayout, paddock: Paddock, [north, south]: readonly VenueRoad[]): void {
  const { w, angle, sign } = paddock;
  layout.paved.push({ ...paddock, kind: "apron" });
  const [rowX, rowY] = placeIn(paddock, 0, -8 * sign);
  const [towerX, towerY] = placeIn(paddock, -0.4 * w, 5);
  layout.buildings.push(
    { x: rowX, y: rowY, w: 0.86 * w, h: 12, z: 6.8, angle, kind: "garages", shade: 0.95 },
    { x: towerX, y: towerY, w: 10, h: 12, z: 12, angle, kind: "lookout", shade: 0.98 },
  );
  const middle: PlanePoint = [paddock.x, paddock.y];
  const exits = [north!, south!].map((road) => nearestOn(road, middle));
  exits.sort((one, other) => apart(one, middle) - apart(other, middle));
  for (const exit of exits) {
    const bend: PlanePoint = [(middle[0] + exit[0]) / 2, middle[1] + 0.32 * (exit[1] - middle[1])];
    const way = smoothPath([middle, bend, exit], false, 64);
    if (way.some((point) => layout.distance(...point) <= 18)) continue;
    layout.roads.push({ points: way, width: 5, service: true });
    return;
  }
}

function addStands(layout: TerrainLayout, points: Points, draw: Draw): void {
  const count = points.length;
  const step = Math.max(1, Math.floor(count / 15));
  for (let i = 0; i < count; i += step) {
    const [x, y] = points[i]!;
    const [before, after] = [points.at((i - 4) % count)!, points[(i + 4) % count]!];
    const angle = Math.atan2(after[1] - before[1], after[0] - before[0]);
    const w = 32 + 20 * draw();
    for (const sign of [-1, 1] as const) {
      const [standX, standY] = placeIn({ x, y, angle }, 0, 29 * sign);
      const stand: VenueBuilding = {
        x: standX,
        y: standY,
        w,
        h: 7,
        z: 2.8,
        angle,
        kind: "stand",
        sign,
        shade: 0.98,
      };
      if (!fits(layout, stand)) continue;
      if (layout.paddock && rectContains(standX, standY, layout.paddock, 38)) continue;
      if (layout.stands.some((other) => apart([other.x, other.y], [standX, standY]) < 110)) continue;
      layout.stands.push(stand);
      layout.buildings.push(stand);
      layout.paved.push({ ...stand, kind: "stand", w: w + 7, h: 12 });
      break;
    }
  }
}

/** Lanes off a main road, with houses along two streets and, on some roads, a large hall. */
function addVillages(layout: TerrainLayout, { points }: VenueRoad, hasHalls: boolean, draw: Draw): void {
  const [west, north, east, south] = MAP_BOUNDS;
  const isOnMap = (x: number, y: number) =>
    x >= west + 10 && x <= east - 10 && y >= north + 10 && y <= south - 10;
  for (let k = 4; k < points.length - 5; k += 7) {
    if (draw() < 0.25) continue;
    const [before, [x, y], after] = [points[k - 1]!, points[k]!, points[k + 1]!];
    const angle = Math.atan2(after[1] - before[1], after[0] - before[0]);
    const side: Side = draw() < 0.5 ? -1 : 1;
    const depth = 75 + 115 * draw();
    const span = 95 + 135 * draw();
    const origin = { x, y, angle };
    const lane = [0, 0.42 * depth, depth].map((t) =>
      placeIn(origin, 14 * Math.sin((2 * t) / depth), t * side),
    );
    layout.roads.push({ points: lane, width: 3.4 });
    for (let row = 0; row < 3; row++) {
      const [rowX, rowY] = placeIn(origin, 0, (20 + (row * depth) / 3) * side);
      const street = { x: rowX, y: rowY, angle };
      if (row > 0) {
        const places = [placeIn(street, -span / 2, 0), placeIn(street, 0, 2), placeIn(street, span / 2, 8)];
        layout.roads.push({ points: places, width: 2.8 });
      }
      for (let u = -span / 2; u < span / 2; u += 12 + 8 * draw()) {
        if (Math.abs(u) < 10 || draw() < 0.25) continue;
        for (const across of [-1, 1] as const) {
          const [houseX, houseY] = placeIn(street, u, across * (11 + 5 * draw()));
          const [w, h] = [6 + 9 * draw(), 6 + 7 * draw()];
          if (layout.contains(houseX, houseY) || layout.distance(houseX, houseY) < 90) continue;
          if (!isOnMap(houseX, houseY)) continue;
          layout.buildings.push({
            x: houseX,
            y: houseY,
            w,
            h,
            z: 3 + 5 * draw(),
            angle: angle + 0.14 * (draw() - 0.5),
            kind: draw() < 0.63 ? "house" : "cottage",
            shade: 0.84 + 0.14 * draw(),
          });
        }
      }
    }
    if (!hasHalls || draw() >= 0.52) continue;
    const [hallX, hallY] = placeIn(origin, 0.68 * span, 0.5 * depth * side);
    const hall: VenueBuilding = {
      x: hallX,
      y: hallY,
      w: 32 + 26 * draw(),
      h: 19 + 16 * draw(),
      z: 5 + 5 * draw(),
      angle: angle + (side * Math.PI) / 2,
      kind: "hall",
      shade: 0.91,
    };
    if (layout.distance(hallX, hallY) <= 110) continue;
    if (rectanglePoints(hall, 12).some((corner) => layout.contains(...corner))) continue;
    layout.buildings.push(hall);
    layout.paved.push({ ...hall, kind: "industrial", w: hall.w + 15, h: hall.h + 24 });
  }
}

const CELL = 24;

/** Without houses that stand on a road or in another house. */
function clearedBuildings({ buildings, roads }: TerrainLayout): VenueBuilding[] {
  const cells = new Map<string, VenueBuilding[]>();
  const cellOf = ({ x, y }: VenueRect) => [Math.floor(x / CELL), Math.floor(y / CELL)] as const;
  const smaller = ({ w, h }: VenueRect) => Math.min(w, h);
  const overlaps = (building: VenueBuilding) => {
    const [column, row] = cellOf(building);
    for (let i = column - 2; i <= column + 2; i++) {
      for (let j = row - 2; j <= row + 2; j++) {
        const isNear = cells.get(`${i}:${j}`)?.some((other) => {
          const room = 0.48 * (smaller(building) + smaller(other)) + 2;
          return apart([building.x, building.y], [other.x, other.y]) < room;
        });
        if (isNear) return true;
      }
    }
    return false;
  };
  return buildings.filter((building) => {
    const isDwelling = building.kind === "house" || building.kind === "cottage";
    if (isDwelling) {
      if (overlaps(building)) return false;
      if (roadClearance(roads, building.x, building.y) < 0.52 * Math.max(building.w, building.h))
        return false;
    }
    const key = cellOf(building).join(":");
    cells.set(key, [...(cells.get(key) ?? []), building]);
    return true;
  });
}

/** From a place to the edge of the nearest road. */
export function roadClearance(roads: readonly VenueRoad[], x: number, y: number): number {
  let least = Number.POSITIVE_INFINITY;
  for (const { points, width, closed = false } of roads) {
    least = Math.min(least, polylineDistance(x, y, points, closed) - width / 2);
  }
  return least;
}
