import type { InstancedMesh } from "three";
import { expect, test } from "vitest";
import { createSceneUniforms } from "../intro-3/scene-uniforms";
import { insidePolygon, rectanglePoints } from "./terrain-layout";
import { createTerrainScenery, officialBuildings } from "./terrain-scenery";
import type { BuildingKind, VenueBuilding } from "./venue";

const uniforms = createSceneUniforms();

test.each([
  ["the same way round", (yard: [number, number][]) => yard],
  ["the other way round", (yard: [number, number][]) => yard.toReversed()],
])("all walls of a building face the open, also those of its yard: %s", (_, turned) => {
  const outline = rectanglePoints({ x: 0, y: 0, w: 20, h: 20 });
  const yard = turned(rectanglePoints({ x: 0, y: 0, w: 8, h: 8 }));
  const { geometry } = officialBuildings([{ outline, holes: [yard], area: 336, height: 5 }], uniforms);
  const [places, normals] = [geometry.getAttribute("position"), geometry.getAttribute("normal")];
  let roof = 0;
  for (let i = 0; i < places.count; i += 3) {
    const corners = [i, i + 1, i + 2].map((at) => [places.getX(at), places.getY(at)] as const);
    const [[aX, aY], [bX, bY], [cX, cY]] = corners as [[number, number], [number, number], [number, number]];
    const middle = [(aX + bX + cX) / 3, (aY + bY + cY) / 3] as const;
    if (normals.getZ(i) === 1) roof += Math.abs((bX - aX) * (cY - aY) - (cX - aX) * (bY - aY)) / 2;
    else {
      const before: [number, number] = [middle[0] + normals.getX(i), middle[1] + normals.getY(i)];
      expect(insidePolygon(before, outline) && !insidePolygon(before, yard)).toBe(false);
    }
  }
  expect(roof).toBeCloseTo(20 * 20 - 8 * 8);
});

test.each<[string, BuildingKind[], Record<string, number>]>([
  ["nothing", [], {}],
  ["houses have pitched roofs", ["house", "house"], { buildings: 2, roofs: 2 }],
  [
    "garages have a flat one with three units, and a band of windows",
    ["garages"],
    { buildings: 1, details: 5 },
  ],
  ["a stand has five rows", ["stand", "cottage"], { buildings: 2, details: 7 }],
])("a made-up venue's buildings: %s", (_, kinds, counts) => {
  const buildings = kinds.map(
    (kind): VenueBuilding => ({ x: 0, y: 0, w: 30, h: 7, z: 3, angle: 0, kind, shade: 0.9 }),
  );
  const group = createTerrainScenery({ contains: () => true, buildings }, uniforms);
  const made = (group.children as InstancedMesh[]).map(({ name, count }) => [name, count]);
  expect(Object.fromEntries(made)).toEqual(counts);
  expect(group.userData).toEqual({ buildings: kinds.length, batches: made.length });
});
