// The winner's cup, turned from a few outlines: gold over a plinth of veined stone.

import {
  CatmullRomCurve3,
  CylinderGeometry,
  DoubleSide,
  Euler,
  Group,
  LatheGeometry,
  type Material,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  type Texture,
  TorusGeometry,
  TubeGeometry,
  Vector2,
  Vector3,
} from "three";
import { LIGHT, SKY_TURN } from "./evening";
import { canvasMap, labelMap, mesh, type Point } from "./materials";
import { PLAQUE } from "./panels";

type Outline = readonly (readonly [radius: number, height: number])[];

const FOOT: Outline = [
  [0.156, 0.177],
  [0.149, 0.19],
  [0.112, 0.215],
  [0.069, 0.255],
  [0.046, 0.31],
  [0.045, 0.365],
  [0.063, 0.417],
  [0.098, 0.455],
];
/** Up outside, over the rim and down again inside. */
const BOWL: Outline = [
  [0.08, 0.445],
  [0.087, 0.48],
  [0.111, 0.515],
  [0.15, 0.56],
  [0.189, 0.625],
  [0.229, 0.705],
  [0.262, 0.8],
  [0.284, 0.9],
  [0.291, 0.981],
  [0.294, 1.005],
  [0.284, 1.012],
  [0.278, 0.98],
  [0.271, 0.9],
  [0.25, 0.805],
  [0.219, 0.713],
  [0.178, 0.636],
  [0.139, 0.577],
  [0.101, 0.535],
  [0.077, 0.514],
  [0.067, 0.492],
];
const RIB: Outline = [
  [0.113, 0.515],
  [0.166, 0.58],
  [0.225, 0.69],
  [0.269, 0.815],
  [0.293, 0.955],
];
const HANDLE: Outline = [
  [0.286, 0.951],
  [0.401, 1.015],
  [0.479, 0.935],
  [0.461, 0.78],
  [0.355, 0.666],
  [0.172, 0.612],
];
const INLAY: Outline = [
  [0.295, 0.931],
  [0.365, 0.965],
  [0.413, 0.907],
  [0.399, 0.817],
  [0.335, 0.745],
];

/** Metal takes more of the sky than everything else, for which the library needs to be told which sky. */
export function createTrophy(
  parent: Object3D,
  x: number,
  y: number,
  z: number,
  sky: Texture | null = null,
): Group {
  const cup = new Group();
  cup.name = "winners-cup";
  cup.position.set(x, y, z);
  parent.add(cup);

  const { gold, metal, stone } = cupMaterials(sky);
  buildPlinth(cup, stone, metal, gold);
  turned(cup, FOOT, gold);
  for (const height of [0.222, 0.25]) ring(cup, 0.078, 0.006, height, metal);
  for (const height of [0.392, 0.418]) ring(cup, 0.059, 0.006, height, metal);
  buildBowl(cup, gold, metal);
  for (const side of [-1, 1]) {
    const ear = (outline: Outline, z: number) =>
      outline.map(([out, height]): Point => [side * out, height, z]);
    tube(cup, ear(HANDLE, 0), 0.019, metal);
    tube(cup, ear(INLAY, 0.002), 0.006, gold);
  }
  mesh(cup, new PlaneGeometry(0.29, 0.065), plaque(), 0, 0.118, PLAQUE_BAND.bottomRadius);
  for (const part of cup.children) part.castShadow = true;
  return cup;
}

/** The plinth's band that the plaque lies on. It has eight sides. */
export const PLAQUE_BAND = { bottom: 0.0775, top: 0.1625, bottomRadius: 0.216, topRadius: 0.197 } as const;

function buildPlinth(cup: Group, stone: Material, metal: Material, gold: Material): void {
  const tier = (
    [top, bottom]: readonly [number, number],
    height: number,
    middle: number,
    material: Material,
    sides = 8,
  ) => mesh(cup, new CylinderGeometry(top, bottom, height, sides), material, 0, middle, 0);
  tier([0.223, 0.245], 0.065, 0.0325, stone);
  tier([0.228, 0.228], 0.012, 0.073, metal);
  const { bottom, top, bottomRadius, topRadius } = PLAQUE_BAND;
  tier([topRadius, bottomRadius], top - bottom, (bottom + top) / 2, stone);
  tier([0.186, 0.2], 0.014, 0.168, gold, 64);
}

function buildBowl(cup: Group, gold: Material, metal: Material): void {
  turned(cup, BOWL, gold);
  ring(cup, 0.291, 0.009, 1.003, metal);
  ring(cup, 0.277, 0.004, 0.967, gold);
  for (let i = 0; i < 20; i++) {
    const rib = RIB.map(([radius, height]): Point => {
      const angle = (i * Math.PI) / 10 + 0.14 * (height - 0.51);
      return [radius * Math.cos(angle), height, radius * Math.sin(angle)];
    });
    tube(cup, rib, 0.0027, metal);
  }
}

function turned(cup: Group, outline: Outline, material: Material): void {
  const points = outline.map(([radius, height]) => new Vector2(radius, height));
  mesh(cup, new LatheGeometry(points, 80), material);
}

function ring(cup: Group, radius: number, thickness: number, height: number, material: Material): void {
  mesh(cup, new TorusGeometry(radius, thickness, 8, 80).rotateX(Math.PI / 2), material, 0, height, 0);
}

function tube(cup: Group, points: readonly Point[], radius: number, material: Material): void {
  const way = new CatmullRomCurve3(points.map((point) => new Vector3(...point)));
  mesh(cup, new TubeGeometry(way, 28, radius, 7), material);
}

// ---- Materials

function cupMaterials(envMap: Texture | null) {
  const polished = { metalness: 1, envMap, envMapRotation: new Euler(0, SKY_TURN, 0) };
  return {
    gold: new MeshPhysicalMaterial({
      ...polished,
      color: "#ffcf78",
      roughness: 0.18,
      envMapIntensity: 1.8 * LIGHT.skyIntensity,
      clearcoat: 0.2,
      clearcoatRoughness: 0.12,
      side: DoubleSide,
    }),
    metal: new MeshStandardMaterial({
      ...polished,
      color: "#ffd88f",
      roughness: 0.23,
      envMapIntensity: 1.7 * LIGHT.skyIntensity,
    }),
    stone: new MeshPhysicalMaterial({
      map: veins(),
      roughness: 0.28,
      clearcoat: 0.65,
      clearcoatRoughness: 0.15,
    }),
  };
}

function plaque(): MeshStandardMaterial {
  const lines = [
    { text: "GRAND PRIX", size: 29, y: 43 },
    { text: "WINNER", size: 23, y: 83 },
  ];
  const map = labelMap(lines, { ...PLAQUE.canvas, bg: "#bd9c5b", color: "#302c20" });
  return new MeshStandardMaterial({ map, metalness: 0.68, roughness: 0.3 });
}

function veins(): Texture {
  return canvasMap(256, 256, (pen, width, height) => {
    pen.fillStyle = "#1c1e23";
    pen.fillRect(0, 0, width, height);
    pen.lineWidth = 0.65;
    pen.strokeStyle = "#303337";
    for (let x = -200; x < 400; x += 37) {
      pen.beginPath();
      pen.moveTo(x, 0);
      pen.bezierCurveTo(x + 80, 80, x + 5, 180, x + 165, 256);
      pen.stroke();
    }
  });
}
