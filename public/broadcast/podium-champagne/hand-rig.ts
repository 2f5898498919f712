// The hand that signs the bottle, and the sleeve that it comes out of. Both are built once and then moved as a whole.

import {
  BufferGeometry,
  CatmullRomCurve3,
  Color,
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
  SphereGeometry,
  type Texture,
  TubeGeometry,
  Vector3,
} from "three";
import type { GLTF } from "three/addons/loaders/GLTFLoader.js";
import { mergeVertices } from "three/addons/utils/BufferGeometryUtils.js";
import { smoothstep } from "../../js/scene/numbers";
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
const SKIN = [new Color("#c58f73"), new Color("#a9644e")] as const;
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

  const skin = new MeshPhysicalMaterial({
    ...{ vertexColors: true, roughness: 0.64, bumpMap: bump, bumpScale: 0.00028 },
    ...{ clearcoat: 0.025, clearcoatRoughness: 0.8 },
  });
  const hand = new Mesh(bakedSkin(model, wrist, baked), skin);
  hand.castShadow = hand.receiveShadow = true;
  const pinch = joint("thumb-tip")
    .position.clone()
    .add(joint("index-finger-tip").position)
    .multiplyScalar(0.5);
  hand.position.copy(GRIP).sub(baked(pinch));

  const nail = new MeshPhysicalMaterial({
    ...{ color: "#cba18e", roughness: 0.43, clearcoat: 0.18, clearcoatRoughness: 0.3 },
  });
  for (const [finger, bends] of Object.entries(BENDS)) {
    const [distal, tip] = ["phalanx-distal", "tip"].map((end) => baked(joint(`${finger}-${end}`).position));
    const outwards = new Vector3(-Math.sin(bends[2]), Math.cos(bends[2]), 0);
    const disc = mesh(hand, new SphereGeometry(1, 20, 12), nail);
    disc.scale.set(finger === "pinky-finger" ? 0.013 : 0.017, 0.021, 0.0018);
    disc.position.lerpVectors(distal!, tip!, 0.42).addScaledVector(outwards, 0.014);
    disc.quaternion.setFromUnitVectors(ACROSS, outwards);
  }
  model.geometry.dispose();
  for (const material of [model.material].flat()) material.dispose();
  return { hand, wristPosition: hand.position.clone() };
}

function bakedSkin(model: SkinnedMesh, wrist: Vector3, baked: (point: Vector3) => Vector3): BufferGeometry {
  const skin = model.geometry.clone();
  const { position } = skin.attributes;
  const colours = new Float32Array(3 * position!.count);
  const [point, colour] = [new Vector3(), new Color()];
  for (let i = 0; i < position!.count; i++) {
    model.getVertexPosition(i, point);
    const [y, z] = [point.y - wrist.y, point.z - wrist.z];
    colour.lerpColors(...SKIN, 0.12 + 0.12 * Math.sin(70 * y) + 0.08 * Math.sin(95 * z));
    colour.toArray(colours, 3 * i);
    position!.setXYZ(i, ...baked(point).toArray());
  }
  for (const name of ["skinIndex", "skinWeight", "normal", "uv"]) skin.deleteAttribute(name);
  skin.setAttribute("color", new Float32BufferAttribute(colours, 3));
  const welded = mergeVertices(skin, 0.0001);
  skin.dispose();
  const places = welded.attributes["position"]!;
  const uv = new Float32Array(2 * places.count);
  for (let i = 0; i < places.count; i++) uv.set([4 * places.getX(i), 4 * places.getY(i)], 2 * i);
  welded.setAttribute("uv", new Float32BufferAttribute(uv, 2));
  welded.computeVertexNormals();
  welded.computeBoundingSphere(); // the copied one is where the flat hand was
  return welded;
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
  const cuff = new CylinderGeometry(0.125, 0.129, 0.17, AROUND, 16, true).rotateZ(Math.PI / 2);
  const { position } = cuff.attributes;
  for (let i = 0; i < position!.count; i++) {
    const [y, z] = [position!.getY(i), position!.getZ(i)];
    const rib = 1 + 0.007 * Math.cos(64 * Math.atan2(z, y));
    position!.setXYZ(i, position!.getX(i), 0.8 * rib * y, rib * z);
  }
  cuff.computeVertexNormals();
  mesh(arm, cuff, knit, 0.033);
  const rim = new RingGeometry(0.114, 0.125, AROUND).rotateY(-Math.PI / 2).scale(1, 0.8, 1);
  mesh(arm, rim, knit, -0.052);

  const stitches = Array.from({ length: 45 }, (_, n) => {
    const { centre, up, side, high } = forearmAt(0.1 + (0.85 * n) / 44);
    return centre.addScaledVector(up, high + 0.001).addScaledVector(side, 0.025);
  });
  const seam = new TubeGeometry(new CatmullRomCurve3(stitches), 64, 0.0012, 5);
  mesh(arm, seam, new MeshStandardMaterial({ color: trim || "#8b909c", roughness: 0.95 }));
  return arm;
}

function sleeveCloth(): BufferGeometry {
  const [places, uv, corners]: [number[], number[], number[]] = [[], [], []];
  for (let i = 0; i <= RINGS; i++) {
    const s = 0.16 + (0.84 * i) / RINGS;
    const { centre, up, side, high, wide } = forearmAt(s);
    for (let j = 0; j <= AROUND; j++) {
      const angle = (2 * Math.PI * j) / AROUND;
      const gathered =
        0.0065 * Math.sin(77 * s + Math.sin(2 * angle)) + 0.0025 * Math.sin(132 * s - 3 * angle);
      const fold = gathered * Math.exp(-2.6 * s) + 0.004 * Math.sin(5 * angle + 9 * s) * Math.exp(-1.6 * s);
      const place = centre
        .clone()
        .addScaledVector(up, Math.cos(angle) * (high + fold))
        .addScaledVector(side, Math.sin(angle) * (wide + fold));
      places.push(...place.toArray());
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

/** The forearm's middle, its directions and its half sizes: it widens from the wrist to the elbow. */
function forearmAt(s: number) {
  const centre = FOREARM.getPoint(s);
  const along = FOREARM.getTangent(s);
  const up = new Vector3(0, 1, 0).addScaledVector(along, -along.y).normalize();
  const side = along.clone().cross(up).normalize();
  const widening = 0.085 * smoothstep(0, 0.8, s);
  return { centre, up, side, high: 0.103 + widening, wide: 0.125 + widening };
}
