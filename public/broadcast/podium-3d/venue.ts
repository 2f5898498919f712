// What stands around the stage: ground, road, grandstand and pit building. Nothing of it moves.

import {
  Group,
  type Material,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  RepeatWrapping,
} from "three";
import { box, matte, mesh, noiseMap, type Point, rod, seeded } from "./materials";
import { mergeStatic } from "./merge";
import type { SetMaterials } from "./set-materials";
import { createWoods } from "./woods";

const TIERS = 12;
const SEATS = 1920;
/** Metres along the grandstand. */
const BEHIND_STAGE = { left: -8, right: 9.5 };

export function createVenue(parent: Object3D, materials: SetMaterials): void {
  const { white, red, floor, dark, metal } = materials;
  const grain = noiseMap();
  grain.wrapS = grain.wrapT = RepeatWrapping;
  grain.repeat.set(130, 130);
  const rough = (color: string, roughness: number, bumpScale: number) =>
    new MeshStandardMaterial({ color, roughness, bumpMap: grain, bumpScale });

  // Wide enough to reach the haze from every camera.
  box(parent, 900, 0.18, 900, rough("#4a4844", 1, 0.018), 0, -0.15, 0);
  box(parent, 12, 0.035, 170, rough("#2c2d31", 0.94, 0.026), -31, 0.01, -12);
  for (const x of [-35, -27]) box(parent, 0.12, 0.04, 170, white, x, 0.02, -12);
  for (let i = 0; i < 40; i++) box(parent, 0.28, 0.05, 2.2, i % 2 ? white : red, -24.9, 0.025, 3 * i - 70);

  const stand = new Group();
  parent.add(stand);
  for (let tier = 0; tier < TIERS; tier++) {
    const [y, z] = [0.49 * tier, -13 - 0.95 * tier];
    box(stand, 62, 0.23, 1.05, floor, 0, 0.5 + y, z);
    box(stand, 62, 0.18, 0.42, tier % 3 ? red : white, 0, 0.73 + y, z - 0.2);
  }
  // Before the lowest row, or its legs hang in the air.
  box(stand, 62, 1, 0.1, dark, 0, 0.5, -12.35);
  box(stand, 67, 0.25, 14, floor, 0, 8.4, -19);
  box(stand, 67, 0.5, 0.1, dark, 0, 8.4, -11.96);
  for (let x = -30; x <= 30; x += 6) {
    rod(stand, [x, 0, -23], [x, 8.4, -23], 0.13, metal);
    rod(stand, [x, 8.3, -25], [x, 8.3, -12], 0.095, metal);
  }
  mergeStatic(stand);

  createPitBuilding(parent, materials);
  parent.add(createWoods());
  // Rising ground behind the first trees: between the crowns there is more wood, and not the haze over a plain.
  const hill = mesh(
    parent,
    new PlaneGeometry(900, 260).rotateX(-Math.PI / 2 + 0.11),
    matte("#20240f", 1),
    0,
    16,
    -178,
  );
  hill.userData["keepSeparate"] = true;
}

/** Where the grandstand's spectators sit, left and right of the stage: no camera sees who sits behind its screen. */
export function grandstandSeats(): [left: Point[], right: Point[]] {
  const draw = seeded(222);
  const [left, right]: [Point[], Point[]] = [[], []];
  for (let i = 0; i < SEATS; i++) {
    const tier = i % TIERS;
    const x = (Math.floor(i / TIERS) - 79.5) * 0.375 + 0.11 * (draw() - 0.5);
    // Here and there a seat is free.
    if (draw() > 0.9 || (x > BEHIND_STAGE.left && x < BEHIND_STAGE.right)) continue;
    (x < 0 ? left : right).push([x, 0.05 + 0.49 * tier, -12.75 - 0.95 * tier]);
  }
  return [left, right];
}

function createPitBuilding(parent: Object3D, { white, dark }: SetMaterials): void {
  box(parent, 15, 8, 68, matte("#6f6b68"), 34, 4, -8);
  // A band of dark frames, in which the panes sit.
  box(parent, 0.03, 2.7, 66, dark, 26.49, 5.7, -8);
  box(parent, 16, 0.3, 70, white, 34, 8.3, -8);
  // Behind the panes the lights are on, not equally in every room.
  const rooms = [0.02, 0.16, 0.42].map(
    (emissiveIntensity): Material =>
      new MeshStandardMaterial({
        color: "#10141c",
        roughness: 0.12,
        emissive: "#ffab5e",
        emissiveIntensity,
      }),
  );
  const draw = seeded(18);
  for (let i = 0; i < 18; i++) {
    const z = -39 + 3.5 * i;
    for (const pane of [-1, 0, 1]) {
      box(parent, 0.04, 2.3, 0.9, rooms[Math.floor(3 * draw() ** 1.6)]!, 26.45, 5.7, z + 0.98 * pane);
    }
    box(parent, 0.1, 0.3, 3.3, dark, 26.4, 3.6, z);
  }
  for (const [y, height, out] of [
    [7.6, 0.5, 0.5],
    [4.2, 0.25, 1.3],
    [1.6, 3.2, 0.1],
  ] as const) {
    box(parent, out, height, 68, dark, 26.5 - out / 2, y, -8);
  }
}
