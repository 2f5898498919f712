// What stands around the stage: ground, road, grandstand, pit building and a belt of trees. Nothing of it moves.

import {
  Color,
  DoubleSide,
  Group,
  InstancedMesh,
  MeshStandardMaterial,
  Object3D,
  PlaneGeometry,
  SphereGeometry,
} from "three";
import { mergeGeometries } from "three/addons/utils/BufferGeometryUtils.js";
import { box, foliageMap, matte, noiseMap, rod, seeded } from "./materials";
import { mergeStatic } from "./merge";
import type { SetMaterials } from "./set-materials";

const TIERS = 12;
const HEADS = 1920;
const HEAD_COLORS = ["#8d7466", "#39424f"];
const TREES = 2400;

export function createVenue(parent: Object3D, materials: SetMaterials): void {
  const { white, red } = materials;
  const grain = noiseMap();
  grain.repeat.set(130, 130);
  const rough = (color: string, roughness: number, bumpScale: number) =>
    new MeshStandardMaterial({ color, roughness, bumpMap: grain, bumpScale });
  box(parent, 210, 0.18, 210, rough("#4a4844", 1, 0.018), 0, -0.15, 0);
  box(parent, 12, 0.035, 170, rough("#2c2d31", 0.94, 0.026), -31, 0.01, -12);
  for (const x of [-35, -27]) box(parent, 0.12, 0.04, 170, white, x, 0.02, -12);
  for (let i = 0; i < 40; i++) box(parent, 0.28, 0.05, 2.2, i % 2 ? white : red, -24.9, 0.025, 3 * i - 70);

  const draw = seeded(222);
  buildGrandstand(parent, materials, draw);
  buildPits(parent, materials);
  parent.add(trees(draw));
}

function buildGrandstand(
  parent: Object3D,
  { white, red, floor, metal }: SetMaterials,
  draw: () => number,
): void {
  const stand = new Group();
  parent.add(stand);
  for (let tier = 0; tier < TIERS; tier++) {
    const [y, z] = [0.49 * tier, -13 - 0.95 * tier];
    box(stand, 62, 0.23, 1.05, floor, 0, 0.5 + y, z);
    box(stand, 62, 0.18, 0.62, tier % 3 ? red : white, 0, 0.73 + y, z);
  }
  box(stand, 67, 0.25, 14, white, 0, 8.4, -19);
  for (let x = -30; x <= 30; x += 6) {
    rod(stand, [x, 0, -23], [x, 8.4, -23], 0.13, metal);
    rod(stand, [x, 8.3, -25], [x, 8.3, -12], 0.095, metal);
  }

  // Behind the crowd nobody sees more of them than their heads.
  const heads = new InstancedMesh(new SphereGeometry(0.11, 6, 4), matte("#ffffff"), HEADS);
  const [head, colors] = [new Object3D(), HEAD_COLORS.map((color) => new Color(color))];
  head.scale.y = 2;
  for (let i = 0; i < HEADS; i++) {
    const tier = i % TIERS;
    const x = (Math.floor(i / TIERS) - 79.5) * 0.375 + 0.11 * (draw() - 0.5);
    head.position.set(x, 1.25 + 0.49 * tier, -13 - 0.95 * tier);
    head.updateMatrix();
    heads.setMatrixAt(i, head.matrix);
    heads.setColorAt(i, colors[i % 4 ? 0 : 1]!);
  }
  stand.add(heads);
  mergeStatic(stand);
}

function buildPits(parent: Object3D, { white, dark }: SetMaterials): void {
  box(parent, 15, 8, 68, matte("#d1ccc0"), 34, 4, -8);
  box(parent, 16, 0.3, 70, white, 34, 8.3, -8);
  const glass = new MeshStandardMaterial({ color: "#27323d", metalness: 0.45, roughness: 0.17 });
  for (let i = 0; i < 18; i++) {
    const z = -39 + 3.5 * i;
    box(parent, 0.04, 2.3, 2.9, glass, 26.45, 5.7, z);
    box(parent, 0.1, 0.3, 3.3, dark, 26.4, 3.6, z);
  }
}

/** Four rows of clusters. Each crown is two cards that cross each other. */
function trees(draw: () => number): InstancedMesh {
  const cards = [new PlaneGeometry(2, 2), new PlaneGeometry(2, 2).rotateY(Math.PI / 2)];
  const leaves = new MeshStandardMaterial({
    map: foliageMap(),
    alphaTest: 0.45,
    alphaToCoverage: true,
    side: DoubleSide,
    roughness: 1,
  });
  const crowns = new InstancedMesh(mergeGeometries(cards), leaves, TREES);
  for (const card of cards) card.dispose();
  const [crown, color] = [new Object3D(), new Color()];
  for (let i = 0; i < TREES; i++) {
    const cluster = Math.floor(i / 10);
    const [x, z] = [-114 + 3.85 * (cluster % 60), -35 - 9 * Math.floor(cluster / 60)];
    crown.position.set(x + 6 * (draw() - 0.5), 3 + 11 * draw(), z + 7 * (draw() - 0.5));
    crown.scale.set(1.3 + 1.9 * draw(), 1.5 + 2.1 * draw(), 1.3 + 1.8 * draw());
    crown.updateMatrix();
    crowns.setMatrixAt(i, crown.matrix);
    crowns.setColorAt(i, color.setHSL(0.23 + 0.08 * draw(), 0.26, 0.12 + 0.13 * draw()));
  }
  return crowns;
}
