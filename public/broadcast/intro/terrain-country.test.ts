import { expect, test } from "vitest";
import { inSlices } from "../../js/scene/slices";
import { insidePolygon, polylineDistance } from "./plane-shapes";
import { planCity } from "./terrain-city";
import { divideCountry } from "./terrain-country";
import { createTerrainLayout, seededRandom } from "./terrain-layout";
import { riverCourses } from "./terrain-rivers";
import { keepAshore, type Surroundings } from "./terrain-surroundings";
import { fitCircuit, isWithin, MAP_BOUNDS, type PlanePoint } from "./track-layout";

const CIRCUIT = fitCircuit(
  Array.from({ length: 360 }, (_, i) => {
    const angle = (i / 360) * 2 * Math.PI;
    return [160 * Math.cos(angle), 100 * Math.sin(angle)];
  }),
);
const LAYOUT = createTerrainLayout(CIRCUIT);

test.each([
  ["fields", "wood", 0.05, 0.4],
  ["forest", "wood", 0.5, 0.9],
  ["dry", "scrub", 0.4, 0.8],
  ["streets", "district", 0.7, 1],
  ["park", "wood", 0.1, 0.5],
  ["town park", "town", 0.05, 0.5],
] as const)("around a circuit in %s, the country is %s", (land, use, least, most) => {
  const { parcels } = divideCountry(seededRandom(CIRCUIT.points), LAYOUT, land);
  const share = parcels.filter((parcel) => parcel.use === use).length / parcels.length;
  expect(share).toBeGreaterThan(least);
  expect(share).toBeLessThan(most);
});

test("a city keeps out of a circuit's fence, unless the circuit runs through its streets", async () => {
  const inside = async (land: "city" | "streets") => {
    const country = divideCountry(seededRandom(CIRCUIT.points), LAYOUT, land);
    const everywhere = { isFree: () => true, isWood: () => false };
    const buildings = await inSlices(planCity(country, LAYOUT, everywhere, seededRandom(CIRCUIT.points)));
    expect(buildings.length).toBeGreaterThan(1000);
    return buildings.filter(({ outline }) => outline.every((corner) => LAYOUT.contains(...corner))).length;
  };
  expect(await inside("city")).toBe(0);
  expect(await inside("streets")).toBeGreaterThan(50);
});

test("a river that was drawn beside the circuit goes on to both edges of the map, and not over the circuit", () => {
  const [, , , bottom] = CIRCUIT.bounds;
  const y = bottom + 90;
  const river: PlanePoint[] = [
    [500, y],
    [800, y],
    [1100, y],
    [1100, y + 20],
    [800, y + 20],
    [500, y + 20],
  ];
  const courses = riverCourses([{ group: "water", rings: [river] }], CIRCUIT.points, seededRandom([]));
  expect(courses).toHaveLength(2);
  for (const { points, width } of courses) {
    expect(width).toBeCloseTo(20);
    expect(isWithin(points.at(-1)!, MAP_BOUNDS)).toBe(false);
    expect(
      Math.min(...points.map((point) => polylineDistance(...point, CIRCUIT.points, true))),
    ).toBeGreaterThan(30);
  }
});

test("nothing is built in the water, and roads only cross where it is narrow", () => {
  const lake = (from: number, to: number): PlanePoint[] => [
    [from, -100],
    [to, -100],
    [to, 100],
    [from, 100],
  ];
  const road = (from: number, to: number): PlanePoint[] =>
    Array.from({ length: 41 }, (_, i) => [from + ((to - from) * i) / 40, 0]);
  const house = (x: number) => ({ outline: lake(x, x + 10), height: 3 });
  const given: Surroundings = {
    lots: [],
    woods: [],
    fields: [],
    centre: [0, 0],
    roads: [{ points: road(-400, 1000), width: 5 }],
    buildings: [house(-300), house(20)],
  };
  const water = [{ group: "water", rings: [lake(0, 100), lake(300, 700)] }];
  const { roads, buildings } = keepAshore(given, water);
  expect(buildings).toEqual([given.buildings[0]]);
  expect(roads).toHaveLength(2);
  const [near, far] = roads.map(({ points }) => points);
  expect(near!.some((point) => insidePolygon(point, lake(0, 100)))).toBe(true);
  expect([near!.at(-1)![0] < 300, far![0]![0] > 700]).toEqual([true, true]);
});
