// A driver's arms. They hang by the body or lie on the heart, as they were made, and can be raised to wave at the crowd, or to lift a cup.

import {
  Bone,
  Box3,
  type BufferAttribute,
  type BufferGeometry,
  Euler,
  type InterleavedBufferAttribute,
  Matrix4,
  type Mesh,
  Quaternion,
  Skeleton,
  SkinnedMesh,
  Sphere,
  Uint8BufferAttribute,
  Vector3,
} from "three";
import { smoothstep } from "../../js/scene/numbers";
import type { Joint } from "../podium-sequence/assets";
import type { Point } from "./materials";

/** Each bone turns about a joint, and belongs to no other: where a joint has gone, the arm before it says. */
interface Arm {
  /** 1 for the person's left, which is +x. */
  side: 1 | -1;
  /** Goes half of the upper arm's way, or the cloth on the shoulder of a raised arm would collapse. */
  shoulder: Bone;
  upper: Bone;
  /** The hand goes along. */
  fore: Bone;
  /** Metres from what it holds to the middle of its wrist. That of a hand on the heart is bent, and stays so. */
  beside: number;
  /** As it was made: its joints, and where the palm looks. */
  rest: Record<"shoulder" | "elbow" | "wrist" | "palm", Vector3>;
}

export interface Arms {
  left: Arm;
  right: Arm;
}

type Places = BufferAttribute | InterleavedBufferAttribute;
/** How much of a point goes with trunk, shoulder, upper arm and forearm. */
type Shares = readonly [trunk: number, shoulder: number, upper: number, fore: number];

/** Cloth tells its place on the unposed body, whose arms are spread a little. */
function sharesOf(out: number, up: number): Shares {
  // Legs.
  if (up < 1.03) return [1, 0, 0, 0];
  const [shoulder, upper, fore] = [
    smoothstep(0.13, 0.2, out),
    smoothstep(0.18, 0.27, out),
    smoothstep(0.32, 0.4, out),
  ];
  return [1 - shoulder, shoulder - upper, upper - fore, fore];
}
/** Metres from the middle of the unposed body to the cloth around elbows and wrists. */
const [ELBOW, CUFF] = [
  [0.33, 0.37],
  [0.49, 0.6],
] as const;
/** From the hip to the cup over the head. */
const REACH = new Sphere(new Vector3(0, 1.1, 0), 1.3);

/**
 * Joints both arms where the figure stands at the origin. Returns what takes the place of each part: the suit, the hands, and whatever is
 * sewn on the sleeves.
 */
export function jointArms(
  { suit, hands, onSleeves }: { suit: Mesh; hands: Mesh; onSleeves: readonly Mesh[] },
  leftUpperArm: Joint,
): { arms: Arms; suit: Mesh; hands: Mesh } {
  const trunk = new Bone();
  const [left, right] = ([1, -1] as const).map((side) => armOf(side, suit.geometry, leftUpperArm)) as [
    Arm,
    Arm,
  ];
  const bones = [left, right].flatMap(({ shoulder, upper, fore }) => [shoulder, upper, fore]);
  suit.parent!.add(trunk);
  trunk.add(...bones);
  trunk.updateWorldMatrix(true, true);
  const skeleton = new Skeleton([trunk, ...bones]);
  const cloth = suit.geometry.getAttribute("tailoring");
  for (const patch of onSleeves) {
    const onSuit = nearest(patch.geometry.getAttribute("position"), suit.geometry.getAttribute("position"));
    joint(patch.geometry, (i) => onSuit[i]!, cloth);
  }
  joint(suit.geometry, (i) => i, cloth);
  jointHands(hands.geometry, left);
  for (const patch of onSleeves) jointedMesh(patch, skeleton);
  return { arms: { left, right }, suit: jointedMesh(suit, skeleton), hands: jointedMesh(hands, skeleton) };
}

function armOf(side: 1 | -1, suit: BufferGeometry, leftUpperArm: Joint): Arm {
  const [x, y, z] = leftUpperArm.start;
  const shoulder = new Vector3(side * x, y, z);
  const [elbow, wrist] = [ELBOW, CUFF].map((ring) => middleOf(suit, side, ring)) as [Vector3, Vector3];
  const isOnHeart = wrist.y > elbow.y;
  const rest = {
    shoulder,
    elbow,
    wrist,
    palm: isOnHeart ? new Vector3(0.12, 0, -1) : new Vector3(-side, 0, -0.35),
  };
  const bone = (at: Vector3) => {
    const made = new Bone();
    made.position.copy(at);
    return made;
  };
  return {
    side,
    shoulder: bone(shoulder),
    upper: bone(shoulder),
    fore: bone(elbow),
    beside: isOnHeart ? 0.16 : 0.12,
    rest,
  };
}

/** Of the cloth around a joint. */
function middleOf(suit: BufferGeometry, side: number, [from, to]: readonly [number, number]): Vector3 {
  const [position, tailoring] = [suit.getAttribute("position"), suit.getAttribute("tailoring")];
  const [sum, point] = [new Vector3(), new Vector3()];
  let count = 0;
  for (let i = 0; i < position.count; i++) {
    const out = side * tailoring.getX(i);
    if (out < from || out > to || tailoring.getY(i) < 1.03) continue;
    sum.add(point.fromBufferAttribute(position, i));
    count += 1;
  }
  return sum.divideScalar(count);
}

// ---- Moving them

const [NONE, RAISED, BENT] = [
  new Quaternion(),
  new Quaternion().setFromEuler(new Euler(0, -0.25, 1.62, "YZX")),
  // The palm turns to the crowd.
  new Quaternion().setFromEuler(new Euler(0, 1.2, 1.2, "ZYX")),
];
const FORWARD = new Vector3(0, 0, 1);

/** The left hand greets the crowd, and the right one is where it was made. `raised` from 0 to 1; `swing` in radians, to the person's left. */
export function wave({ left, right }: Arms, raised: number, swing: number): void {
  const upper = new Quaternion().slerpQuaternions(NONE!, RAISED!, raised);
  const bent = new Quaternion().slerpQuaternions(NONE!, BENT!, raised);
  const swung = new Quaternion().setFromAxisAngle(FORWARD, -swing * raised);
  const fore = upper.clone().multiply(swung).multiply(bent);
  move(left, upper, fore);
  move(right, NONE!, NONE!);
}

/** Metres from the top of a hand's hold down to its wrist. */
const BELOW = 0.08;

/** Both hands hold something there, `width` metres wide, with their palms to it. */
export function hold({ left, right }: Arms, [x, y, z]: Point, width: number): void {
  for (const arm of [left, right]) {
    const { side, rest } = arm;
    const wrist = new Vector3(x + side * (width / 2 + arm.beside), y - BELOW, z);
    const elbow = elbowBetween(arm, wrist);
    const [wasUpper, wasFore] = [rest.elbow.clone().sub(rest.shoulder), rest.wrist.clone().sub(rest.elbow)];
    const [isUpper, isFore] = [elbow.clone().sub(rest.shoulder), wrist.clone().sub(elbow)];
    move(
      arm,
      turn(wasUpper, wasFore, isUpper, isFore),
      turn(wasFore, rest.palm, isFore, new Vector3(-side, 0, 0)),
    );
  }
}

/** Elbows point forward and a little outwards. Whatever is out of reach, the arm is nearly straight towards it. */
function elbowBetween({ side, rest }: Arm, wrist: Vector3): Vector3 {
  const [upper, fore] = [rest.elbow.distanceTo(rest.shoulder), rest.wrist.distanceTo(rest.elbow)];
  const way = wrist.clone().sub(rest.shoulder);
  const reach = Math.min(way.length(), 0.995 * (upper + fore));
  way.normalize();
  wrist.copy(rest.shoulder).addScaledVector(way, reach);
  const along = (upper ** 2 - fore ** 2 + reach ** 2) / (2 * reach);
  const aside = new Vector3(0.8 * side, -0.5, 0.6);
  aside.addScaledVector(way, -aside.dot(way)).normalize();
  return rest.shoulder
    .clone()
    .addScaledVector(way, along)
    .addScaledVector(aside, Math.sqrt(Math.max(0, upper ** 2 - along ** 2)));
}

/** What brings one direction onto another, and then also a second one as near as it can. */
function turn(from: Vector3, fromAside: Vector3, to: Vector3, toAside: Vector3): Quaternion {
  return facing(to, toAside).multiply(facing(from, fromAside).invert());
}

function facing(along: Vector3, aside: Vector3): Quaternion {
  const y = along.clone().normalize();
  const z = aside.clone().addScaledVector(y, -aside.dot(y)).normalize();
  return new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(y.clone().cross(z), y, z));
}

function move({ shoulder, upper, fore, rest }: Arm, ofUpper: Quaternion, ofFore: Quaternion): void {
  shoulder.quaternion.slerpQuaternions(NONE!, ofUpper, 0.5);
  upper.quaternion.copy(ofUpper);
  fore.quaternion.copy(ofFore);
  fore.position.copy(rest.elbow).sub(rest.shoulder).applyQuaternion(ofUpper).add(upper.position);
}

// ---- Cloth and skin go along

const FIRST_BONE = { left: 1, right: 4 } as const;

/** `onSuit` says which point of the suit each point lies on. Figures in the same pose share their geometry. */
function joint(geometry: BufferGeometry, onSuit: (i: number) => number, tailoring: Places): void {
  if (geometry.getAttribute("skinWeight")) return;
  const { count } = geometry.getAttribute("position");
  const [weights, bones] = [new Uint8Array(4 * count), new Uint8Array(4 * count)];
  for (let i = 0; i < count; i++) {
    const at = onSuit(i);
    const out = tailoring.getX(at);
    const [, ...shares] = sharesOf(Math.abs(out), tailoring.getY(at)).map((share) => Math.round(255 * share));
    const first = out > 0 ? FIRST_BONE.left : FIRST_BONE.right;
    weights.set([255 - shares[0]! - shares[1]! - shares[2]!, ...shares], 4 * i);
    bones.set([0, first, first + 1, first + 2], 4 * i);
  }
  attach(geometry, weights, bones);
}

/** Each goes whole with its forearm. */
function jointHands(geometry: BufferGeometry, { rest: { wrist } }: Arm): void {
  if (geometry.getAttribute("skinWeight")) return;
  const position = geometry.getAttribute("position");
  const [weights, bones] = [new Uint8Array(4 * position.count), new Uint8Array(4 * position.count)];
  for (let i = 0; i < position.count; i++) {
    // The other one may lie on this side of the chest.
    const isLeft = position.getX(i) > 0.13 && position.getY(i) < wrist.y + 0.13;
    weights[4 * i] = 255;
    bones[4 * i] = (isLeft ? FIRST_BONE.left : FIRST_BONE.right) + 2;
  }
  attach(geometry, weights, bones);
}

function attach(geometry: BufferGeometry, weights: Uint8Array, bones: Uint8Array): void {
  geometry.setAttribute("skinIndex", new Uint8BufferAttribute(bones, 4));
  geometry.setAttribute("skinWeight", new Uint8BufferAttribute(weights, 4, true));
}

/** For each point the number of the nearest other one. */
function nearest(points: Places, others: Places): number[] {
  const point = new Vector3();
  const around = new Box3().setFromBufferAttribute(points as BufferAttribute).expandByScalar(0.01);
  const near: { i: number; at: Vector3 }[] = [];
  for (let i = 0; i < others.count; i++) {
    if (around.containsPoint(point.fromBufferAttribute(others, i))) near.push({ i, at: point.clone() });
  }
  return Array.from({ length: points.count }, (_, i) => {
    point.fromBufferAttribute(points, i);
    let [found, least] = [0, Number.POSITIVE_INFINITY];
    for (const other of near) {
      const away = point.distanceToSquared(other.at);
      if (away < least) [found, least] = [other.i, away];
    }
    return found;
  });
}

function jointedMesh(part: Mesh, skeleton: Skeleton): SkinnedMesh {
  const { geometry, material, parent } = part;
  const made = new SkinnedMesh(geometry, material);
  made.name = part.name;
  made.renderOrder = part.renderOrder;
  made.castShadow = part.castShadow;
  made.receiveShadow = part.receiveShadow;
  // The library would bend every point to find out how far it reaches.
  made.boundingSphere = REACH.clone();
  parent!.add(made);
  part.removeFromParent();
  made.updateWorldMatrix(true, false);
  made.bind(skeleton);
  return made;
}
