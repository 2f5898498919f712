// The hand that signs the bottle, and the sleeve that it comes out of. Both are built once and then moved as a whole.

import {
  BufferGeometry,
  CatmullRomCurve3,
  CylinderGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  Quaternion,
  RingGeometry,
  type SkinnedMesh,
  type Texture,
  TubeGeometry,
  Vector3,
} from "three";
import type { GLTF } from "three/addons/loaders/GLTFLoader.js";
import { mix, smoothstep } from "../../js/scene/numbers";
import { mesh, type Point } from "../podium-3d/materials";

interface SleeveColours {
  color?: string;
  accent?: string;
  trim?: string;
}

interface Pose {
  position: Vector3;
  quaternion: Quaternion;
}

const SCALE = 3.2;
/** Radians by which each of a finger's three bones is bent from the flat hand. */
const BENDS: Readonly<Record<string, readonly [number, number, number]>> = {
  "index-finger": [0.42, 1.25, 1.7],
  "middle-finger": [0.7, 1.65, 2.1],
  "ring-finger": [0.85, 1.8, 2.2],
  "pinky-finger": [0.9, 1.85, 2.25],
};
const FINGER_JOINTS = ["phalanx-proximal", "phalanx-intermediate", "phalanx-distal", "tip"];
const THUMB: readonly (readonly [joint: string, place: Point])[] = [
  ["thumb-metacarpal", [0.02, 0.019, -0.019]],
  ["thumb-phalanx-proximal", [0.005, -0.01, -0.035]],
  ["thumb-phalanx-distal", [-0.014, -0.05, -0.046]],
  ["thumb-tip", [-0.025, -0.068, -0.027]],
];
/** Where finger and thumb meet, seen from the point that writes. */
const GRIP = new Vector3(0.012, 0.135, 0);
const ACROSS = new Vector3(0, 0, 1);

/** Takes the model's own joints and frees its mesh: each hand needs a freshly loaded one. */
export function writingHand({ scene }: Pick<GLTF, "scene">, bump: Texture) {
  const model = scene.getObjectByProperty("isSkinnedMesh", true) as SkinnedMesh | undefined;
  if (!model) throw new Error("The hand's file holds no skinned mesh.");
  scene.updateMatrixWorld(true);
  const joints = new Map(model.skeleton.bones.map((bone) => [bone.name, bone]));
  const joint = (name: string) => {
    const found = joints.get(name);
    if (!found) throw new Error(`The hand lacks the joint "${name}".`);
    return found;
  };
  const rest = new Map<string, Pose>(
    model.skeleton.bones.map(({ name, position, quaternion }) => [
      name,
      { position: position.clone(), quaternion: quaternion.clone() },
    ]),
  );
  const wrist = joint("wrist").position.clone();
  const baked = (point: Vector3) =>
    new Vector3(point.y - wrist.y, point.x - wrist.x, wrist.z - point.z).multiplyScalar(SCALE);

  for (const [finger, bends] of Object.entries(BENDS)) {
    const chain = FINGER_JOINTS.map((end) => `${finger}-${end}`);
    for (const [k, bend] of bends.entries()) {
      const [from, to] = [joint(chain[k]!), joint(chain[k + 1]!)];
      const [restFrom, restTo] = [rest.get(from.name)!, rest.get(to.name)!];
      const turn = new Quaternion().setFromAxisAngle(ACROSS, -bend);
      from.quaternion.copy(turn).multiply(restFrom.quaternion);
      to.position.copy(restTo.position).sub(restFrom.position).applyQuaternion(turn).add(from.position);
      to.quaternion.copy(from.quaternion);
    }
  }
  for (const [name, place] of THUMB) joint(name).position.set(...place);
  for (const [k, [name]] of THUMB.slice(0, -1).entries()) {
    const next = THUMB[k + 1]![0];
    const before = rest.get(next)!.position.clone().sub(rest.get(name)!.position).normalize();
    const after = joint(next).position.clone().sub(joint(name).position).normalize();
    const turned = new Quaternion().setFromUnitVectors(before, after).multiply(rest.get(name)!.quaternion);
    joint(name).quaternion.copy(turned);
    joint(next).quaternion.copy(turned);
  }
  scene.updateMatrixWorld(true);
  model.skeleton.update();

  const gloss = { vertexColors: true, bumpMap: bump, bumpScale: 0.00028 };
  const skin = new MeshPhysicalMaterial({
    ...{ ...gloss, roughness: 0.64, clearcoat: 0.025, clearcoatRoughness: 0.8 },
  });
  const nails = new MeshPhysicalMaterial({
    ...{ vertexColors: true, roughness: 0.43, clearcoat: 0.18, clearcoatRoughness: 0.3 },
  });
  const hand = new Mesh(bentSkin(model, baked), [skin, nails]);
  hand.castShadow = hand.receiveShadow = true;
  const pinch = joint("thumb-tip")
    .position.clone()
    .add(joint("index-finger-tip").position)
    .multiplyScalar(0.5);
  hand.position.copy(GRIP).sub(baked(pinch));
  model.geometry.dispose();
  for (const material of [model.material].flat()) material.dispose();
  return { hand, wristPosition: hand.position.clone() };
}

/** The model's colours say how much of a nail a place is, beside red, green and blue. */
function bentSkin(model: SkinnedMesh, baked: (point: Vector3) => Vector3): BufferGeometry {
  const { position, color } = model.geometry.attributes;
  const [places, colours, uv]: [number[], number[], number[]] = [[], [], []];
  const point = new Vector3();
  for (let i = 0; i < position!.count; i++) {
    const { x, y, z } = baked(model.getVertexPosition(i, point));
    places.push(x, y, z);
    colours.push(color!.getX(i), color!.getY(i), color!.getZ(i));
    uv.push(4 * x, 4 * y);
  }
  const corners = model.geometry.index!.array;
  const parts: [skin: number[], nails: number[]] = [[], []];
  for (let i = 0; i < corners.length; i += 3) {
    const three = [corners[i]!, corners[i + 1]!, corners[i + 2]!];
    parts[three.every((corner) => color!.getW(corner) > 0.5) ? 1 : 0].push(...three);
  }
  const bent = new BufferGeometry();
  bent.setAttribute("position", new Float32BufferAttribute(places, 3));
  bent.setAttribute("color", new Float32BufferAttribute(colours, 3));
  bent.setAttribute("uv", new Float32BufferAttribute(uv, 2));
  bent.setIndex(parts.flat());
  bent.addGroup(0, parts[0].length, 0);
  bent.addGroup(parts[0].length, parts[1].length, 1);
  bent.computeVertexNormals();
  return bent;
}

const FOREARM = new CatmullRomCurve3(
  (
    [
      [0, 0, 0],
      [0.22, 0, 0],
      [0.65, 0.05, 0.035],
      [1.2, 0.17, 0.1],
      [2, 0.34, 0.19],
    ] as const
  ).map((place) => new Vector3(...place)),
);
const RINGS = 90;
const AROUND = 64;
const RIBS = 64;

/** Begins at the wrist and runs towards +x. */
export function tailoredSleeve(bump: Texture, { color, accent, trim }: SleeveColours = {}): Group {
  const arm = new Group();
  arm.name = "aligned-forearm-and-cuff";
  const cloth = new MeshPhysicalMaterial({
    ...{ color: color || "#27303f", roughness: 0.89, bumpMap: bump, bumpScale: 0.0008 },
    ...{ sheen: 0.32, sheenColor: "#c9cdd6", sheenRoughness: 0.87, side: DoubleSide },
  });
  mesh(arm, sleeveCloth(), cloth).castShadow = true;

  const knit = new MeshStandardMaterial({
    ...{ color: accent || "#15171d", roughness: 0.95, bumpMap: bump, bumpScale: 0.0007, side: DoubleSide },
  });
  const length = 0.17;
  const cuff = new CylinderGeometry(1, 1, length, 6 * RIBS, 12, true).rotateZ(Math.PI / 2);
  const { position } = cuff.attributes;
  for (let i = 0; i < position!.count; i++) {
    const [x, y, z] = [position!.getX(i), position!.getY(i), position!.getZ(i)];
    const { high, wide } = cuffAt(x / length + 0.5);
    const sewnOn = 0.1 * smoothstep(0.9, 1, x / length + 0.5);
    const rib = 1 + 0.014 * Math.cos(RIBS * Math.atan2(z, y)) - sewnOn;
    position!.setXYZ(i, x, high * rib * y, wide * rib * z);
  }
  cuff.computeVertexNormals();
  mesh(arm, cuff, knit, 0.033).castShadow = true;
  const { high, wide } = cuffAt(0);
  const rim = new RingGeometry(0.9, 1.014, AROUND).rotateY(-Math.PI / 2).scale(1, high, wide);
  mesh(arm, rim, knit, -0.052);

  const stitches = Array.from({ length: 45 }, (_, n) => clothAt(0.16 + (0.79 * n) / 44, 0.2, 0.001));
  const seam = new TubeGeometry(new CatmullRomCurve3(stitches), 264, 0.0012, 5);
  mesh(arm, seam, new MeshStandardMaterial({ color: trim || "#8b909c", roughness: 0.95 }));
  return arm;
}

/** Half the cuff's height and width. It holds the wrist, and is as wide as the sleeve at its other end, at 1. */
function cuffAt(share: number): { high: number; wide: number } {
  const opened = smoothstep(0.1, 1, share);
  return { high: mix(0.09, 0.103, opened), wide: mix(0.086, 0.129, opened) };
}

function sleeveCloth(): BufferGeometry {
  const [places, uv, corners]: [number[], number[], number[]] = [[], [], []];
  for (let i = 0; i <= RINGS; i++) {
    const s = 0.16 + (0.84 * i) / RINGS;
    for (let j = 0; j <= AROUND; j++) {
      places.push(...clothAt(s, (2 * Math.PI * j) / AROUND).toArray());
      uv.push(j / AROUND, s);
      if (i === RINGS || j === AROUND) continue;
      const a = i * (AROUND + 1) + j;
      const next = a + AROUND + 1;
      corners.push(a, next, a + 1, a + 1, next, next + 1);
    }
  }
  const cloth = new BufferGeometry();
  cloth.setAttribute("position", new Float32BufferAttribute(places, 3));
  cloth.setAttribute("uv", new Float32BufferAttribute(uv, 2));
  cloth.setIndex(corners);
  cloth.computeVertexNormals();
  return cloth;
}

/** A point of the sleeve: `s` runs from 0.16 at the cuff to 1 at the elbow, the angle from the top of the arm. */
function clothAt(s: number, angle: number, above = 0): Vector3 {
  // The first few centimetres are gathered into the cuff.
  const gathered = Math.exp((0.16 - s) / 0.012);
  const at = s - 0.05 * gathered;
  const centre = FOREARM.getPoint(at);
  const along = FOREARM.getTangent(at);
  const up = new Vector3(0, 1, 0).addScaledVector(along, -along.y).normalize();
  const side = along.clone().cross(up).normalize();

  const pushedUp = 0.0065 * Math.sin(77 * s + Math.sin(2 * angle)) + 0.0025 * Math.sin(132 * s - 3 * angle);
  const fold = pushedUp * Math.exp(-2.6 * s) + 0.004 * Math.sin(5 * angle + 9 * s) * Math.exp(-1.6 * s);
  const size = 0.085 * smoothstep(0, 0.8, s) + fold - 0.016 * gathered + above;
  return centre
    .addScaledVector(up, Math.cos(angle) * (0.103 + size))
    .addScaledVector(side, Math.sin(angle) * (0.125 + size));
}
