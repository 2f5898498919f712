import { expect, test } from "vitest";
import { roadClearance } from "./plane-shapes";
import type { TrackScenery } from "./terrain-layers";
import {
  createTerrainLayout,
  insidePolygon,
  polylineDistance,
  rectanglePoints,
  seededRandom,
  smoothPath,
  venueBuildings,
} from "./terrain-layout";
import { createSurroundings, footprintTemplates } from "./terrain-surroundings";
import { fitCircuit, MAP_BOUNDS, type PlanePoint } from "./track-layout";

/** A lap with a long straight at the bottom and a bay at the top. */
const CIRCUIT = fitCircuit(
  Array.from({ length: 720 }, (_, i) => {
    const angle = (i / 720) * 2 * Math.PI;
    const radius = 100 + 18 * Math.cos(3 * angle);
    return [1.6 * radius * Math.cos(angle), radius * Math.sin(angle)];
  }),
);

const square = (x: number, y: number, size: number): PlanePoint[] =>
  rectanglePoints({ x, y, w: size, h: 0.6 * size });

const SCENERY: TrackScenery = {
  pavement: [{ group: "pavement", rings: [square(810, 403, 90)] }],
  water: [],
  bridges: [],
  inactive: [],
  pit: [],
  count: 3,
  points: 4,
  buildings: [
    { outline: square(810, 403, 30), holes: [], area: 540, height: 5 },
    { outline: square(-800, -900, 20), holes: [], area: 240, height: 4 },
  ],
};

test("numbers drawn for a circuit", () => {
  const first = (points: PlanePoint[]) => {
    const draw = seededRandom(points);
    return [draw(), draw()].map((value) => value.toFixed(7));
  };
  expect(first([])).toEqual(["0.6015084", "0.0077989"]);
  expect(first([[1, 2]])).toEqual(first([[1.004, 2]]));
  expect(first([[1, 2]])).not.toEqual(first([[1.006, 2]]));
});

test("lines and areas", () => {
  const line: PlanePoint[] = [
    [0, 0],
    [10, 0],
    [10, 10],
  ];
  expect(polylineDistance(2, 7, line)).toBe(7);
  expect(polylineDistance(2, 7, line, true)).toBeCloseTo(5 / Math.SQRT2);
  expect(polylineDistance(3, 4, [[0, 0]])).toBe(Number.POSITIVE_INFINITY);
  expect(polylineDistance(3, 4, [[0, 0]], true)).toBe(5);
  expect([insidePolygon([8, 3], line), insidePolygon([2, 7], line)]).toEqual([true, false]);
  const path = smoothPath(line, false, 72);
  expect([path.length, path[0], path.at(-1)]).toEqual([73, line[0], line[2]]);
  expect(smoothPath(line, true, 180)).toHaveLength(180);
});

test("a venue that nobody has drawn is planned around its circuit, and always the same", () => {
  const layout = createTerrainLayout(CIRCUIT);
  expect(JSON.stringify(createTerrainLayout(CIRCUIT))).toBe(JSON.stringify(layout));
  const { estate, contains, distance, paddock, stands, courts, buildings, roads } = layout;
  expect(estate.length).toBeLessThanOrEqual(16);
  expect(CIRCUIT.points.every(([x, y]) => contains(x, y))).toBe(true);
  expect(rectanglePoints(paddock!, 3).every(([x, y]) => contains(x, y) && distance(x, y) >= 17)).toBe(true);
  expect(courts.length).toBeLessThanOrEqual(3);
  expect(stands.length).toBeGreaterThan(3);
  for (const [i, stand] of stands.entries()) {
    for (const other of stands.slice(i + 1)) {
      expect(Math.hypot(stand.x - other.x, stand.y - other.y)).toBeGreaterThanOrEqual(110);
    }
  }
  const mainRoads = roads.slice(0, 4).flatMap(({ points }) => points);
  expect(mainRoads.some(([x, y]) => contains(x, y))).toBe(false);
  const homes = buildings.filter(({ kind }) => kind === "house" || kind === "cottage");
  expect(homes.length).toBeGreaterThan(100);
  for (const { x, y, w, h } of homes) {
    expect(contains(x, y) || distance(x, y) < 90).toBe(false);
    expect(roadClearance(roads, x, y)).toBeGreaterThanOrEqual(0.52 * Math.max(w, h));
  }
});

test("a drawn venue gets no made-up buildings, but a country around it", () => {
  const layout = createTerrainLayout(CIRCUIT, SCENERY);
  expect(layout).toMatchObject({ official: true, roads: [], buildings: [], paved: [], paddock: null });
  expect(venueBuildings(SCENERY, layout)).toEqual([SCENERY.buildings[0]]);

  const surroundings = createSurroundings(CIRCUIT, SCENERY, layout);
  expect(createSurroundings(CIRCUIT, SCENERY, layout)).toEqual(surroundings);
  const { roads, fields, woods, lots, buildings } = surroundings;
  expect(roads.filter(({ width }) => width === 5.4)).toHaveLength(6);
  expect(roads.filter(({ closed }) => closed)).toHaveLength(2);
  expect(fields).toHaveLength(130);
  const [left, top, right, bottom] = MAP_BOUNDS;
  const places = [...lots, ...buildings.map(({ outline }) => outline)].flat();
  expect(places.length).toBeGreaterThan(100);
  for (const [x, y] of [...places, ...woods.flat().map((tree): PlanePoint => [tree.x, tree.y])]) {
    expect(layout.contains(x, y)).toBe(false);
    expect(x > left && x < right && y > top && y < bottom).toBe(true);
  }
});

test("houses take their outline from the venue's own, unless those are no houses", () => {
  const [template] = footprintTemplates(SCENERY);
  expect(template!.aspect).toBeCloseTo(0.6);
  const mast = { outline: rectanglePoints({ x: 0, y: 0, w: 2, h: 1 }), holes: [], area: 2, height: 3 };
  expect(footprintTemplates({ buildings: [mast] }).map(({ aspect }) => aspect)).toEqual([0.6, 0.4]);
});
