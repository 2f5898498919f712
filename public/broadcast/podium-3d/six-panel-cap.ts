// The cap of all drivers: six panels, a curved visor and a strap at the back.

import {
  type BufferGeometry,
  CatmullRomCurve3,
  CircleGeometry,
  Color,
  DoubleSide,
  Group,
  type Material,
  type Mesh,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  SphereGeometry,
  type Texture,
  TorusGeometry,
  TubeGeometry,
  Vector3,
} from "three";
import { ParametricGeometry } from "three/addons/geometries/ParametricGeometry.js";
import { RoundedBoxGeometry } from "three/addons/geometries/RoundedBoxGeometry.js";
import { matte, mesh } from "./materials";
import { FITTED_CAP } from "./part-names";

type Surface = (u: number, v: number, target: Vector3) => Vector3;

/** How far in front of the neck the cap's axis stands. */
const AXIS = 0.041;
const BACK = 1.5 * Math.PI;

export function tailoredCap(parent: Object3D, fabric: Texture): Group {
  const cap = new Group();
  cap.name = FITTED_CAP;
  parent.add(cap);
  const crown = new MeshPhysicalMaterial({
    color: "#1a2029",
    roughness: 0.9,
    specularIntensity: 0.18,
    bumpMap: fabric,
    bumpScale: 0.00011,
    sheen: 0.5,
    sheenColor: new Color("#39424f"),
    sheenRoughness: 0.85,
  });
  const visor = crown.clone();
  visor.side = DoubleSide;
  visor.name = "cap-visor-cloth";
  const thread = matte("#a8acb2", 1);

  mesh(cap, shapeOf(crownPoint, 96, 36), crown).castShadow = true;
  for (let boundary = 0; boundary < 6; boundary++) {
    for (const beside of [-0.002, 0.002]) {
      const stitches = points(24, (i) => crownPoint(boundary / 6 + beside, (i * 24 + 2) / 26));
      seam(cap, raise(stitches, 0.00025), thread, 0.00024);
    }
  }
  const rim = (v: number) => points(120, (u) => crownPoint(u, v));
  seam(cap, rim(1), crown, 0.00115);
  seam(cap, rim(0.982), thread, 0.00025);

  const front = mesh(cap, shapeOf(capVisorPoint, 48, 16), visor);
  front.name = "curved-front-only-visor";
  front.castShadow = true;
  mesh(cap, front.geometry.clone(), matte("#10141a", 1), 0, -0.0015, 0).material.side = DoubleSide;
  const across = (v: number, steps: number) => points(steps, (u) => capVisorPoint(u, v));
  for (const v of [0.48, 0.64, 0.8, 0.94]) seam(cap, raise(across(v, 40), 0.0006), thread, 0.00025);
  seam(cap, raise(across(1, 64), -0.0005), crown, 0.001);

  mesh(cap, new SphereGeometry(0.0043, 16, 10).scale(1, 0.45, 1), crown, 0, 0.2575, AXIS);
  mesh(cap, shapeOf(strapPoint, 40, 4), crown).name = "rear-adjustment-strap";
  for (const v of [0.13, 0.87]) {
    const stitches = points(40, (u) => strapPoint(u, v));
    for (const stitch of stitches) stitch.z -= 0.0004;
    seam(cap, stitches, thread, 0.00025);
  }
  addBuckle(cap);
  for (const u of [0.62, 0.88]) addEyelet(cap, crownPoint(u, 0.57), crown);
  return cap;
}

/** `u` runs once around the head, `v` from the button to the rim. */
export function crownPoint(u: number, v: number, target = new Vector3()): Vector3 {
  const around = 2 * Math.PI * u;
  const opening = 0.44 * Math.sqrt(Math.max(0, 1 - ((around - BACK) / 0.49) ** 2));
  const down = v * (Math.PI / 2 - opening);
  const ripples =
    (0.006 * Math.cos(6 * around) + 0.009 * Math.sin(19 * around + 5 * v) * v ** 7) * Math.sin(down);
  const radius = Math.sin(down) * (1 + ripples);
  const depth = 0.095 + 0.034 * Math.max(0, Math.sin(around));
  return target.set(
    0.09 * radius * Math.cos(around),
    0.161 + 0.0965 * Math.max(0, Math.cos(down)) ** 0.92,
    AXIS + depth * radius * Math.sin(around),
  );
}

/** `u` runs from his right to his left, `v` from the crown outwards. */
export function capVisorPoint(u: number, v: number, target = new Vector3()): Vector3 {
  const side = 2 * u - 1;
  return target.set(
    side * (0.079 + 0.0045 * Math.sin(Math.PI * v)),
    0.164 - v * (0.01 + 0.025 * side * side),
    AXIS + 0.128 * Math.sqrt(1 - (0.9 * side) ** 2) + v * (0.072 - 0.017 * side * side),
  );
}

function strapPoint(u: number, v: number, target = new Vector3()): Vector3 {
  const around = BACK + 0.96 * (u - 0.5);
  return target.set(0.091 * Math.cos(around), 0.163 + 0.015 * v, AXIS + 0.096 * Math.sin(around));
}

export function seam(
  parent: Object3D,
  along: Vector3[],
  material: Material,
  radius = 0.0005,
): Mesh<BufferGeometry, Material> {
  return mesh(parent, new TubeGeometry(new CatmullRomCurve3(along), 50, radius, 5), material);
}

function addBuckle(cap: Group): void {
  const buckle = new Group();
  buckle.position.set(0.018, 0.171, -0.055);
  buckle.rotation.y = -0.19;
  cap.add(buckle);
  const metal = new MeshStandardMaterial({ color: "#b9bcc0", metalness: 0.82, roughness: 0.34 });
  const frame = [
    -0.005, -0.0065, -0.006, 0.005, -0.003, 0.008, 0.004, 0.008, 0.006, 0.005, 0.005, -0.0065, -0.005,
    -0.0065,
  ];
  const corners = Array.from(
    { length: frame.length / 2 },
    (_, i) => new Vector3(frame[2 * i], frame[2 * i + 1], 0),
  );
  seam(buckle, corners, metal, 0.0012);
  mesh(buckle, new RoundedBoxGeometry(0.0015, 0.011, 0.0015, 2, 0.0004), metal);
}

function addEyelet(cap: Group, place: Vector3, cloth: Material): void {
  const outwards = place
    .clone()
    .sub(new Vector3(0, 0.16, AXIS))
    .normalize();
  const hole = mesh(cap, new CircleGeometry(0.0017, 14), matte("#070809", 1));
  const ring = mesh(cap, new TorusGeometry(0.0021, 0.00045, 5, 16), cloth);
  for (const part of [hole, ring]) {
    part.position.copy(place);
    part.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), outwards);
  }
}

function shapeOf(surface: Surface, across: number, down: number): ParametricGeometry {
  return new ParametricGeometry(surface, across, down);
}

function points(steps: number, at: (share: number) => Vector3): Vector3[] {
  return Array.from({ length: steps + 1 }, (_, i) => at(i / steps));
}

function raise(along: Vector3[], by: number): Vector3[] {
  for (const point of along) point.y += by;
  return along;
}
