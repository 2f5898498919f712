// The red room around its sofa: walls with strips of light, a television, two niches and a table with bottles.

import {
  CylinderGeometry,
  Group,
  type Material,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  Shape,
  ShapeGeometry,
  SphereGeometry,
  type Texture,
} from "three";
import { box, matte, mesh, type Point } from "../podium-3d/materials";
import { keepColours } from "../podium-cinematic/post";
import { line, rounded } from "./shapes";
import { type roomMaterials, televisionMaterial } from "./surfaces";

type Surfaces = ReturnType<typeof roomMaterials> & { trim: Material; glow: Material };

/** Metal and strips of light, which several things share. */
export function fittings(): Pick<Surfaces, "trim" | "glow"> {
  return {
    trim: new MeshStandardMaterial({ color: "#a98a6c", metalness: 0.72, roughness: 0.27 }),
    glow: keepColours(new MeshBasicMaterial({ color: "#ffb48a" })),
  };
}

export function buildShell(scene: Object3D, { wall, floor, trim, glow }: Surfaces): void {
  box(scene, 7, 0.1, 7, floor, 0, -0.06, -0.3);
  box(scene, 7, 3.5, 0.16, wall, 0, 1.7, -2.5);
  for (const side of [1, -1]) box(scene, 0.15, 3.5, 7, wall, 3.4 * side, 1.7, -0.3);
  box(scene, 7, 0.12, 7, matte("#4a1019"), 0, 3.4, -0.3);
  for (const y of [0.05, 3.3]) {
    box(scene, 6.7, 0.012, 0.02, glow, 0, y, -2.4);
    for (const side of [1, -1]) box(scene, 0.014, 0.012, 6.7, glow, 3.31 * side, y, -0.3);
  }
  const seam = matte("#430a13");
  for (const z of [-2.37, -0.73, 0.92, 2.57]) box(scene, 0.004, 3.21, 0.009, seam, 3.321, 1.67, z);
  for (const side of [1, -1]) box(scene, 0.028, 0.045, 6.7, trim, 3.32 * side, 0.025, -0.3);
}

/** Its picture. */
export const TELEVISION = { x: -0.16, y: 1.72, width: 5.8, height: 2.78 } as const;

export function hangTelevision(scene: Object3D, picture: Texture): void {
  const { x, y, width, height } = TELEVISION;
  const bezel = new MeshStandardMaterial({ color: "#17141a", metalness: 0.72, roughness: 0.36 });
  rounded(scene, 5.92, 2.9, 0.15, 0.018, bezel, x, y, -2.34);
  const frame = new MeshStandardMaterial({ color: "#08070a", roughness: 0.48 });
  rounded(scene, 5.85, 2.83, 0.035, 0.008, frame, x, y, -2.248);
  mesh(scene, new PlaneGeometry(width, height), televisionMaterial(picture), x, y, -2.225);
  const standby = keepColours(new MeshBasicMaterial({ color: "#ff3a24" }));
  mesh(scene, new SphereGeometry(0.003, 8, 6), standby, 2.67, 0.292, -2.223);
}

export function buildNiches(scene: Object3D, { trim, glow }: Surfaces): void {
  const arch = (out: number): Point[] => [
    [-0.4, 1.1, out],
    [-0.4, 2.35, out],
    ...Array.from({ length: 41 }, (_, j): Point => {
      const angle = Math.PI - (j * Math.PI) / 40;
      return [0.4 * Math.cos(angle), 2.35 + 0.4 * Math.sin(angle), out];
    }),
    [0.4, 1.1, out],
  ];
  const opening = new Shape();
  opening.moveTo(-0.39, 1.1);
  opening.lineTo(0.39, 1.1);
  opening.lineTo(0.39, 2.36);
  opening.absarc(0, 2.36, 0.39, 0, Math.PI, false);
  opening.lineTo(-0.39, 1.1);
  const back = matte("#500511");
  for (const [z, ball, band] of [
    [-1.55, "#7a0d1c", "#c99a55"],
    [0.1, "#1c1626", "#b9b4ad"],
  ] as const) {
    const niche = new Group();
    niche.position.set(3.3, 0, z);
    niche.rotation.y = -Math.PI / 2;
    scene.add(niche);
    mesh(niche, new ShapeGeometry(opening, 40), back, 0, 0, 0.004);
    line(niche, arch(0.025), trim, 0.026);
    line(niche, arch(0.047), glow);
    box(niche, 0.76, 0.045, 0.22, trim, 0, 1.12, 0.065);
    const lacquer = new MeshPhysicalMaterial({ color: ball, metalness: 0.28, roughness: 0.27, clearcoat: 1 });
    mesh(niche, new SphereGeometry(0.23, 40, 24), lacquer, 0, 1.38, 0.08).scale.y = 0.9;
    const metal = new MeshPhysicalMaterial({ color: band, metalness: 0.7, roughness: 0.17 });
    const zone = new SphereGeometry(0.233, 36, 12, 0, 2 * Math.PI, 0.38 * Math.PI, 0.19 * Math.PI);
    mesh(niche, zone, metal, 0, 1.38, 0.08);
  }
}

export function setTable(scene: Object3D, { trim }: Surfaces, weave: Texture): void {
  const lacquer = new MeshPhysicalMaterial({ color: "#bd0627", roughness: 0.25, clearcoat: 0.65 });
  mesh(scene, new CylinderGeometry(0.58, 0.56, 0.48, 80), lacquer, 0.05, 0.24, -0.59).castShadow = true;
  mesh(scene, new CylinderGeometry(0.6, 0.6, 0.045, 80), lacquer, 0.05, 0.49, -0.59);
  const cloth = new MeshStandardMaterial({
    color: "#e8e0d4",
    roughness: 1,
    bumpMap: weave,
    bumpScale: 0.002,
  });
  for (let k = 0; k < 3; k++) {
    const [x, z] = [-0.25 + 0.27 * k, -0.65 + 0.12 * (k % 2)];
    const glass = new MeshPhysicalMaterial({
      color: "#e8e9e3",
      transparent: true,
      opacity: 0.3,
      metalness: 0.05,
      roughness: 0.13,
      clearcoat: 1,
    });
    mesh(scene, new CylinderGeometry(0.028, 0.029, 0.18, 28), glass, x, 0.61, z);
    mesh(scene, new CylinderGeometry(0.012, 0.016, 0.047, 24), glass, x, 0.72, z);
    mesh(scene, new CylinderGeometry(0.014, 0.014, 0.012, 24), trim, x, 0.746, z);
    rounded(scene, 0.14, 0.042, 0.095, 0.018, cloth, x + 0.025, 0.54, z + 0.12).rotation.y = 0.4 * k;
  }
}
