// The place where the cars are parked: floor, wall, fence and whatever stands behind. The film sees the floor and the wall.

import {
  Color,
  DoubleSide,
  Group,
  InstancedMesh,
  Matrix4,
  MeshStandardMaterial,
  PlaneGeometry,
  Quaternion,
  RepeatWrapping,
  type Scene,
  SphereGeometry,
  type Texture,
  Vector3,
} from "three";
import { mergeGeometries } from "three/addons/utils/BufferGeometryUtils.js";
import { drawWithin } from "../podium-3d/logos";
import {
  box,
  canvasMap,
  crossHatch,
  foliageMap,
  matte,
  mesh,
  noiseMap,
  panel,
  rod,
  seeded,
} from "../podium-3d/materials";
import { mergeStatic } from "../podium-3d/merge";
import type { Logo } from "../podium-3d/stage-pictures";
import type { Station } from "./timeline";

export function carMaterials() {
  return {
    wall: matte("#8f9498", 0.97),
    dark: matte("#1d1f26", 0.82),
    metal: new MeshStandardMaterial({ color: "#9aa0a6", metalness: 0.77, roughness: 0.39 }),
    white: matte("#eee9dc"),
    red: matte("#a5161d"),
  };
}
type CarMaterials = ReturnType<typeof carMaterials>;

const UP = new Vector3(0, 1, 0);
/**
 * Both ends are counted when the size divides the way between them: steps(-42, 42, 3.5) gives 25
 * places, the last one 42.
 */
const steps = (from: number, to: number, size = 1) =>
  Array.from({ length: Math.floor((to - from) / size) + 1 }, (_, i) => from + i * size);

/** Where another camera has moved the stations, the set makes room for them. */
export function buildSet(
  scene: Scene,
  { wall, dark, metal, white, red }: CarMaterials,
  stations: readonly Station[],
  banner: Logo,
): void {
  const [back, ground, front] = [new Group(), new Group(), new Group()];
  // The parts behind and in front are measured for stations 4.4 m either side of the middle, which
  // leave both groups at zero. Stations at ±5 put the back at -0.6 and the front at 0.6, so the
  // wall and the near line keep their distance from the outer cars. The ground stays where it is.
  back.position.z = Math.min(...stations.map(({ z }) => z)) + 4.4;
  front.position.z = Math.max(...stations.map(({ z }) => z)) - 4.4;
  scene.add(back, ground, front);

  box(ground, 220, 0.12, 140, asphalt(), 0, -0.08, 4);
  box(ground, 180, 0.009, 0.1, white, 0, 0.004, -0.4);

  box(back, 105, 1.1, 0.52, wall, 0, 0.55, -6.8);
  box(back, 105, 0.15, 0.65, white, 0, 1.15, -6.8);
  box(back, 105, 0.13, 0.07, dark, 0, 0.34, -6.5);
  const joint = matte("#6d7276", 0.97);
  // The wall's face lies at -6.54. The joints come 1 cm out of it and the banners hang at -6.515,
  // ahead of both, so that no visible faces share a depth and flicker.
  for (const i of steps(-12, 12)) box(back, 0.05, 1.03, 0.01, joint, 4.2 * i, 0.53, -6.535);
  const map = bannerMap(banner);
  for (const i of steps(-7, 7)) panel(back, 3.2, 0.54, map, 6 * i, 0.72, -6.515);
  box(back, 110, 0.03, 10, matte("#4a4e51", 0.94), 0, -0.005, -12.25);
  for (const z of [-7.65, -16.8]) box(back, 110, 0.016, 0.15, white, 0, 0.018, z);
  for (const i of steps(-36, 36)) box(back, 1.1, 0.07, 0.6, i % 2 ? red : white, 1.3 * i, 0.02, -17.2);
  box(back, 100, 0.06, 2.5, matte("#59705a", 1), 0, -0.02, -19);
  // The gaps between the wires are see-through pixels of one plane. If they wrote depth, whatever
  // is drawn later behind them would be missing.
  const fence = { map: fenceMap(), transparent: true, opacity: 0.37, roughness: 0.8, depthWrite: false };
  mesh(back, new PlaneGeometry(90, 1.6), new MeshStandardMaterial(fence), 0, 1.98, -7);
  for (const x of steps(-42, 42, 3.5)) rod(back, [x, 1.2, -7], [x, 2.85, -7], 0.032, metal);

  // Nine tiers, each 0.47 m higher and 1 m further back than the one before. fillStand seats its
  // crowd by the same numbers, so the two must change together.
  for (const row of steps(0, 8)) {
    box(back, 80, 0.27, 1.05, wall, 0, 0.4 + 0.47 * row, -22 - row);
    box(back, 80, 0.12, 0.56, row % 3 === 0 ? white : red, 0, 0.65 + 0.47 * row, -22 - row);
  }
  box(back, 84, 0.22, 12, white, 0, 6.8, -26.3);
  for (const x of steps(-39, 39, 6)) {
    rod(back, [x, 0, -31], [x, 6.8, -31], 0.12, metal);
    rod(back, [x, 6.65, -32], [x, 6.65, -20], 0.07, metal);
  }
  for (const x of [-19, 21]) {
    rod(back, [x, 0, -4], [x, 10, -4], 0.09, metal);
    rod(back, [x, 10, -4], [x, 10, -1], 0.065, metal);
    box(back, 1, 0.2, 0.38, dark, x, 9.96, -1.5);
  }
  // One sequence serves both: the crowd takes 650 draws, one a head, and the trees then take five
  // each. Another crowd size, or another order of the calls, moves every tree.
  const draw = seeded(721);
  fillStand(back, draw);
  plantTrees(back, draw);

  box(front, 180, 0.009, 0.1, white, 0, 0.004, 7);
  box(front, 220, 0.06, 7, matte("#505457", 1), 0, -0.018, 12.7);
  const seam = matte("#3c4043", 1);
  for (const i of steps(-36, 36)) box(front, 0.018, 0.004, 7, seam, 3 * i, 0.016, 12.7);
  for (const group of [back, ground, front]) mergeStatic(group);
}

function fillStand(parent: Group, draw: () => number): void {
  const crowd = new InstancedMesh(new SphereGeometry(0.1, 6, 4), matte("#ffffff"), 650);
  const [place, [pale, dark]] = [new Matrix4(), [new Color("#b9a99a"), new Color("#4a5260")]];
  for (let k = 0; k < crowd.count; k++) {
    const row = k % 9;
    // setPosition replaces the translation alone and keeps the stretch, which turns a sphere of
    // 0.1 m radius into a figure 0.2 m wide and 0.42 m tall.
    place.makeScale(1, 2.1, 1).setPosition((draw() - 0.5) * 78, 1 + 0.47 * row, -22 - row);
    crowd.setMatrixAt(k, place);
    crowd.setColorAt(k, k % 3 === 0 ? pale! : dark!);
  }
  parent.add(crowd);
}

function plantTrees(parent: Group, draw: () => number): void {
  const card = new PlaneGeometry(6, 7);
  const across = card.clone().rotateY(Math.PI / 2);
  const leaves = { map: foliageMap(), alphaTest: 0.45, side: DoubleSide, roughness: 1 };
  const foliage = new MeshStandardMaterial(leaves);
  // Two upright cards crossed at a right angle, so that a tree still has width when one of them is
  // seen edge on. The merged geometry holds copies, which is why both cards can be disposed of
  // straight away.
  const trees = new InstancedMesh(mergeGeometries([card, across]), foliage, 360);
  card.dispose();
  across.dispose();
  const [place, turn] = [new Matrix4(), new Quaternion()];
  for (let k = 0; k < trees.count; k++) {
    const at = new Vector3((draw() - 0.5) * 115, 4 + 6 * draw(), -34 - 18 * draw());
    const size = 0.7 + 0.9 * draw();
    turn.setFromAxisAngle(UP, draw() * Math.PI);
    trees.setMatrixAt(k, place.compose(at, turn, new Vector3(size, size, size)));
  }
  parent.add(trees);
}

function asphalt(): MeshStandardMaterial {
  const grain = noiseMap();
  // Over the floor's 220 by 140 m, one tile of the grain covers 1.1 m across and about 0.64 m in
  // depth.
  grain.repeat.set(200, 220);
  return new MeshStandardMaterial({ color: "#4c5052", roughness: 0.96, bumpMap: grain, bumpScale: 0.025 });
}

function bannerMap(picture: Logo): Texture {
  // The canvas has very nearly the proportions of the 3.2 by 0.54 m panels, so the logo is not
  // visibly stretched.
  return canvasMap(1024, 173, (pen, width, height) => {
    const ground = "#171d25";
    pen.fillStyle = ground;
    pen.fillRect(0, 0, width, height);
    drawWithin(pen, picture, { width: 968, height: 157, x: width / 2, y: height / 2 }, ground);
  });
}

function fenceMap(): Texture {
  const map = canvasMap(128, 128, (pen) => {
    pen.strokeStyle = "#d1d7d8";
    pen.lineWidth = 1.7;
    crossHatch(pen, 128, 19);
  });
  // Only the length repeats: 32 tiles over 90 m of fence are about 2.8 m each.
  map.wrapS = RepeatWrapping;
  map.repeat.set(32, 1);
  return map;
}
