// What stands around a circuit whose venue nobody has drawn: roads past it, a paddock, yards and stands on its grounds, and
// villages outside. The order of the draws is part of the venue: another one would build other houses.

import { mix } from "../../js/scene/numbers";
import {
  apart,
  type Points,
  placeIn,
  rectanglePoints,
  rectContains,
  roadClearance,
  smoothPath,
  type VenueRect,
  type VenueRoad,
} from "./plane-shapes";
import { MAP_BOUNDS, type PlanePoint, pointAlong } from "./track-layout";
import type { Draw, Paddock, PavedArea, Side, TerrainLayout, VenueBuilding, VenueCircuit } from "./venue";

export function makeUpVenue(circuit: VenueCircuit, layout: TerrainLayout, draw: Draw): void {
  const mainRoads = planMainRoads(layout.bounds);
  layout.roads.push(...mainRoads);
  layout.paddock = findPaddock(circuit, layout);
  addCourts(layout, mainRoads, draw);
  if (layout.paddock) addPaddock(layout, layout.paddock, mainRoads);
  addStands(layout, circuit.points, draw);
  for (const [i, road] of mainRoads.entries()) addVillages(layout, road, i % 2 === 0, draw);
  layout.buildings = clearedBuildings(layout);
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

/** Beside the start line, as wide as there is room. */
function findPaddock(circuit: VenueCircuit, layout: TerrainLayout): Paddock | null {
  for (const w of [196, 156, 124, 92, 66]) {
    for (const lap of [0, 0.012, 0.988, 0.026, 0.974]) {
      const [before, middle, after] = [-0.012, 0, 0.012].map((step) => pointAlong(circuit, lap + step));
      const angle = directionOf(before!, after!);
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

/** Of a line through these two. */
function directionOf(from: readonly [number, number], to: readonly [number, number]): number {
  return Math.atan2(to[1] - from[1], to[0] - from[0]);
}

// ---- On the grounds

const MOST_COURTS = 3;

/** Service yards at the fence, each with a road to the outside. */
function addCourts(layout: TerrainLayout, mainRoads: readonly VenueRoad[], draw: Draw): void {
  const fence = postsOf(layout.estate);
  for (let i = 7; i < fence.length && layout.courts.length < MOST_COURTS; i += 17) {
    const angle = directionOf(fence.at(i - 2)!, fence[(i + 2) % fence.length]!);
    const post = { x: fence[i]![0], y: fence[i]![1], angle };
    const [x, y] = placeIn(post, 0, 20);
    const court: PavedArea = { x, y, w: 75 + 37 * draw(), h: 48 + 16 * draw(), angle, kind: "court" };
    if (!isCourtFree(layout, court)) continue;
    const gate = placeIn(post, 0, -15);
    const way = smoothPath([[x, y], gate, nearestExit(mainRoads, gate)], false, 64);
    if (way.some((point) => layout.distance(...point) < 25)) continue;
    layout.roads.push({ points: way, width: 4.5, service: true });
    layout.courts.push(court);
    layout.paved.push(court);
    layout.buildings.push(...pavilionsOf(court));
  }
}

/** Along the fence, a post every 24 units. */
function postsOf(estate: readonly PlanePoint[]): PlanePoint[] {
  return estate.flatMap((from, i) => {
    const to = estate[(i + 1) % estate.length]!;
    const steps = Math.floor(apart(from, to) / 24);
    return Array.from(
      { length: steps },
      (_, step): PlanePoint => [mix(from[0], to[0], step / steps), mix(from[1], to[1], step / steps)],
    );
  });
}

function isCourtFree(layout: TerrainLayout, court: PavedArea): boolean {
  const { paddock, courts } = layout;
  const isNear = (other: VenueRect, leastApart: number) =>
    apart([other.x, other.y], [court.x, court.y]) < leastApart;
  if (!fits(layout, court, 28, false)) return false;
  return !courts.some((other) => isNear(other, 265)) && !(paddock && isNear(paddock, 180));
}

function nearestExit([north, south]: readonly VenueRoad[], gate: PlanePoint): PlanePoint {
  const [toNorth, toSouth] = [nearestOn(north!, gate), nearestOn(south!, gate)];
  return apart(toSouth, gate) < apart(toNorth, gate) ? toSouth : toNorth;
}

/** One along the court and one across it. */
const PAVILIONS = [
  { u: -0.16, v: -0.2, w: 0.62, h: 0.26, z: 5 },
  { u: 0.36, v: 0.2, w: 0.14, h: 0.37, z: 7 },
];

function pavilionsOf(court: PavedArea): VenueBuilding[] {
  return PAVILIONS.map(({ u, v, w, h, z }) => {
    const [x, y] = placeIn(court, u * court.w, v * court.h);
    const size = { w: w * court.w, h: h * court.h, z };
    return { x, y, ...size, angle: court.angle, kind: "pavilion", shade: 0.96 };
  });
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

/** On whichever side of the road there is room. */
function addStands(layout: TerrainLayout, points: Points, draw: Draw): void {
  const count = points.length;
  const step = Math.max(1, Math.floor(count / 15));
  for (let i = 0; i < count; i += step) {
    const [x, y] = points[i]!;
    const angle = directionOf(points.at((i - 4) % count)!, points[(i + 4) % count]!);
    const w = 32 + 20 * draw();
    const stand = ([-1, 1] as const)
      .map((sign) => standBeside({ x, y, angle }, sign, w))
      .find((wanted) => isStandFree(layout, wanted));
    if (!stand) continue;
    layout.stands.push(stand);
    layout.buildings.push(stand);
    layout.paved.push({ ...stand, kind: "stand", w: w + 7, h: 12 });
  }
}

function standBeside(road: Pick<VenueBuilding, "x" | "y" | "angle">, sign: Side, w: number): VenueBuilding {
  const [x, y] = placeIn(road, 0, 29 * sign);
  return { x, y, w, h: 7, z: 2.8, angle: road.angle, kind: "stand", sign, shade: 0.98 };
}

function isStandFree(layout: TerrainLayout, stand: VenueBuilding): boolean {
  const { x, y } = stand;
  if (!fits(layout, stand)) return false;
  if (layout.paddock && rectContains(x, y, layout.paddock, 38)) return false;
  return !layout.stands.some((other) => apart([other.x, other.y], [x, y]) < 110);
}

// ---- Outside

/** A lane that leaves a main road, and how far its village reaches along both. */
interface VillagePlan {
  x: number;
  y: number;
  angle: number;
  side: Side;
  depth: number;
  span: number;
}

function addVillages(layout: TerrainLayout, { points }: VenueRoad, hasHalls: boolean, draw: Draw): void {
  for (let k = 4; k < points.length - 5; k += 7) {
    if (draw() < 0.25) continue;
    const [x, y] = points[k]!;
    const village: VillagePlan = {
      x,
      y,
      angle: directionOf(points[k - 1]!, points[k + 1]!),
      side: draw() < 0.5 ? -1 : 1,
      depth: 75 + 115 * draw(),
      span: 95 + 135 * draw(),
    };
    addLane(layout, village);
    for (let row = 0; row < 3; row++) addStreet(layout, village, row, draw);
    if (hasHalls && draw() < 0.52) addHall(layout, village, draw);
  }
}

function addLane(layout: TerrainLayout, village: VillagePlan): void {
  const { side, depth } = village;
  const points = [0, 0.42 * depth, depth].map((t) =>
    placeIn(village, 14 * Math.sin((2 * t) / depth), t * side),
  );
  layout.roads.push({ points, width: 3.4 });
}

/** The first one is the main road itself. */
function addStreet(layout: TerrainLayout, village: VillagePlan, row: number, draw: Draw): void {
  const { angle, side, depth, span } = village;
  const [x, y] = placeIn(village, 0, (20 + (row * depth) / 3) * side);
  const street = { x, y, angle };
  if (row > 0) {
    const points = [placeIn(street, -span / 2, 0), placeIn(street, 0, 2), placeIn(street, span / 2, 8)];
    layout.roads.push({ points, width: 2.8 });
  }
  for (let u = -span / 2; u < span / 2; u += 12 + 8 * draw()) {
    if (Math.abs(u) < 10 || draw() < 0.25) continue;
    for (const across of [-1, 1] as const) addHouse(layout, street, u, across, draw);
  }
}

function addHouse(
  layout: TerrainLayout,
  street: Pick<VenueBuilding, "x" | "y" | "angle">,
  along: number,
  across: Side,
  draw: Draw,
): void {
  const [x, y] = placeIn(street, along, across * (11 + 5 * draw()));
  const [w, h] = [6 + 9 * draw(), 6 + 7 * draw()];
  if (layout.contains(x, y) || layout.distance(x, y) < 90 || !isOnMap(x, y)) return;
  layout.buildings.push({
    x,
    y,
    w,
    h,
    z: 3 + 5 * draw(),
    angle: street.angle + 0.14 * (draw() - 0.5),
    kind: draw() < 0.63 ? "house" : "cottage",
    shade: 0.84 + 0.14 * draw(),
  });
}

function isOnMap(x: number, y: number): boolean {
  const [west, north, east, south] = MAP_BOUNDS;
  return x >= west + 10 && x <= east - 10 && y >= north + 10 && y <= south - 10;
}

function addHall(layout: TerrainLayout, village: VillagePlan, draw: Draw): void {
  const { angle, side, depth, span } = village;
  const [x, y] = placeIn(village, 0.68 * span, 0.5 * depth * side);
  const hall: VenueBuilding = {
    x,
    y,
    w: 32 + 26 * draw(),
    h: 19 + 16 * draw(),
    z: 5 + 5 * draw(),
    angle: angle + (side * Math.PI) / 2,
    kind: "hall",
    shade: 0.91,
  };
  if (layout.distance(x, y) <= 110) return;
  if (rectanglePoints(hall, 12).some((corner) => layout.contains(...corner))) return;
  layout.buildings.push(hall);
  layout.paved.push({ ...hall, kind: "industrial", w: hall.w + 15, h: hall.h + 24 });
}

// ---- In the end

const CELL = 24;

/** Without houses that stand on a road or in another house. */
function clearedBuildings({ buildings, roads }: TerrainLayout): VenueBuilding[] {
  const neighbours = createNeighbourhood();
  return buildings.filter((building) => {
    const isDwelling = building.kind === "house" || building.kind === "cottage";
    if (isDwelling && (neighbours.touch(building) || isOnRoad(building, roads))) return false;
    neighbours.add(building);
    return true;
  });
}

function isOnRoad({ x, y, w, h }: VenueBuilding, roads: readonly VenueRoad[]): boolean {
  return roadClearance(roads, x, y) < 0.52 * Math.max(w, h);
}

/** Buildings by the square in which they stand: to ask each one about all others would take seconds. */
function createNeighbourhood() {
  const cells = new Map<string, VenueBuilding[]>();
  const cellOf = ({ x, y }: VenueRect) => [Math.floor(x / CELL), Math.floor(y / CELL)] as const;
  return {
    add(building: VenueBuilding): void {
      const key = cellOf(building).join(":");
      cells.set(key, [...(cells.get(key) ?? []), building]);
    },
    touch(building: VenueBuilding): boolean {
      const [column, row] = cellOf(building);
      for (let i = column - 2; i <= column + 2; i++) {
        for (let j = row - 2; j <= row + 2; j++) {
          if (cells.get(`${i}:${j}`)?.some((other) => areTouching(building, other))) return true;
        }
      }
      return false;
    },
  };
}

function areTouching(building: VenueBuilding, other: VenueBuilding): boolean {
  const room = 0.48 * (Math.min(building.w, building.h) + Math.min(other.w, other.h)) + 2;
  return apart([building.x, building.y], [other.x, other.y]) < room;
}
