// Bridges over the road: people walk across them from one side of the circuit to the other, and read its name from the stands.

import {
  BoxGeometry,
  BufferGeometry,
  Float32BufferAttribute,
  Group,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  type Shape,
  Vector3,
} from "three";
import { mergeParts, type Part, paintVertices } from "../scene/merge";
import { createCanvas, textureOf } from "../scene/paint";
import type { BarrierCourse } from "./barrier-course";
import { BRIDGE_EDGE_M } from "./overpass";
import type { GroundPoint, TrackModel } from "./track";
import { apart, SIGN_FONT, type Venue } from "./venue";

/** One that crosses the lap. Its places are metres along it, from the middle of the road. */
export interface Bridge {
  middle: GroundPoint;
  /** Of its length. */
  direction: GroundPoint;
  from: number;
  to: number;
  widthM: number;
  /** Metres along it, for each metre to its left, by which its ends are aslant. */
  slant?: number;
}

/** Metres. Lorries pass below, and so do the fences. */
const CLEAR = 5.5;
const DECK = 0.55;
export const FLOOR_M = CLEAR + DECK;
/** Narrower ones are for people. */
const ROAD_FROM = 12;
const PARAPET = { height: 1.7, thickness: 0.14 };
const LOW_PARAPET = 1;
const STAIRS = { run: 10, width: 2.4 };
const PIER = 0.7;
/** Between the last barrier and the bridge's feet. */
const BEHIND_BARRIER = 1.6;
/** Cars on their way to the pits need so much room. */
const PIT_ROOM = 9;
const LONGEST_HALF = 70;
/** Below this sine of the angle between them, the road itself runs over the bridge. */
const ACROSS = 0.45;

const CONCRETE = "#8d8e8c";
const FLOOR = "#5a5b5c";
const TARMAC = "#3b3c40";
const STEEL = "#50555d";
const SIGN = { width: 1024, height: 64, metres: 27, plate: "#e4e5e2", letters: "#20252e" };

/** What tells one layout of a circuit from another. */
const LAYOUTS = / (with|without|Short|Grand|West|East|North|Moto|Classic|Historic|Junior|Open Wheel)( .*|$)/;

/** It needs ramps instead of stairs. */
export function carriesRoad({ widthM }: Bridge): boolean {
  return widthM >= ROAD_FROM;
}

export function buildBridges({ track, dayTint }: Venue, bridges: readonly Bridge[]): Group {
  const group = new Group();
  const add = (geometry: BufferGeometry, material: MeshStandardMaterial) => {
    const mesh = new Mesh(geometry, material);
    mesh.castShadow = mesh.receiveShadow = true;
    group.add(mesh);
  };
  if (bridges.length > 0) {
    const { geometry, tags } = mergeParts(bridges.flatMap(partsOf));
    const solid = new MeshStandardMaterial({ vertexColors: true, roughness: 0.8 });
    add(
      paintVertices(geometry, tags, (colour) => colour),
      dayTint(solid, 1.7),
    );
  }
  const signed = [...bridges.filter((bridge) => !carriesRoad(bridge)), ...ownBridge(track)];
  if (signed.length > 0) {
    const sign = new MeshStandardMaterial({ map: textureOf(paintSign(nameOf(track))), roughness: 0.7 });
    add(signsOf(signed), dayTint(sign, 1.5));
  }
  return group;
}

/** On which the lap passes over itself. */
function ownBridge(track: TrackModel): Bridge[] {
  if (!track.overpass) return [];
  const { overM, stretch, slant } = track.overpass;
  const half = (track.halfW + 3) * stretch;
  return [
    {
      middle: track.point(overM),
      direction: track.tangent(overM),
      from: -half,
      to: half,
      widthM: 2 * (track.halfW + BRIDGE_EDGE_M),
      slant,
    },
  ];
}

/** Nothing when the drawing's bridge doesn't lead over this lap. */
export function bridgeOver(
  track: TrackModel,
  footprint: Shape,
  courses: readonly BarrierCourse[],
  pitMarks: readonly GroundPoint[],
): Bridge | undefined {
  const corners = footprint.getPoints().map(({ x, y }) => ({ x, z: -y }));
  if (corners.length !== 4) return undefined;
  if (apart(corners[0]!, corners[1]!) < apart(corners[1]!, corners[2]!)) corners.push(corners.shift()!);
  const [a, b, c, d] = corners as [GroundPoint, GroundPoint, GroundPoint, GroundPoint];
  const [start, end] = [between(a, d), between(b, c)];
  const length = apart(start, end);
  const direction = { x: (end.x - start.x) / length, z: (end.z - start.z) / length };

  const across = (i: number) => direction.x * track.nx[i]! + direction.z * track.nz[i]!;
  const roads = samplesBelow(track, start, direction, length);
  const [sample] = roads;
  if (sample === undefined || roads.some((i) => Math.abs(across(i)) < ACROSS)) return undefined;
  const tangent = { x: track.tx[sample]!, z: track.tz[sample]! };
  // Where the bridge's middle line meets that of the road.
  const [x, z] = [track.cx[sample]! - start.x, track.cz[sample]! - start.z];
  const at = (x * tangent.z - z * tangent.x) / (direction.x * tangent.z - direction.z * tangent.x);
  const place = (along: number) => ({
    x: start.x + (at + along) * direction.x,
    z: start.z + (at + along) * direction.z,
  });
  const reach = (towards: -1 | 1, drawn: number) => {
    const side = Math.sign(towards * across(sample));
    const barrier = courses.find((course) => course.side === side)?.barrier[sample] || track.halfW;
    let along = Math.max(drawn, barrier / Math.abs(across(sample)) + BEHIND_BARRIER);
    const isInPitLane = () => pitMarks.some((mark) => apart(mark, place(towards * along)) < PIT_ROOM);
    while (along < LONGEST_HALF && isInPitLane()) along++;
    return towards * along;
  };
  return {
    middle: place(0),
    direction,
    from: reach(-1, at),
    to: reach(1, length - at),
    widthM: apart(a, d),
  };
}

/** Those of the lap, from the one nearest to the bridge's middle line. */
function samplesBelow(
  { n, cx, cz, halfW }: TrackModel,
  start: GroundPoint,
  direction: GroundPoint,
  length: number,
): number[] {
  const aside = (i: number) => Math.abs((cx[i]! - start.x) * direction.z - (cz[i]! - start.z) * direction.x);
  return Array.from({ length: n }, (_, i) => i)
    .filter((i) => {
      const along = (cx[i]! - start.x) * direction.x + (cz[i]! - start.z) * direction.z;
      return along > 0 && along < length && aside(i) < halfW / 2;
    })
    .sort((one, other) => aside(one) - aside(other));
}

function partsOf(bridge: Bridge): Part<string>[] {
  const { middle, direction, from, to, widthM } = bridge;
  const isRoad = carriesRoad(bridge);
  const onGround = new Matrix4()
    .makeRotationY(Math.atan2(direction.x, direction.z))
    .setPosition(middle.x, 0, middle.z);
  /** A block from one place along the bridge to another, so wide across and so high above the ground. */
  const block = (
    tag: string,
    [start, end]: readonly [number, number],
    [left, right]: readonly [number, number],
    [low, high]: readonly [number, number],
  ): Part<string> => ({
    tag,
    geometry: new BoxGeometry(right - left, high - low, end - start)
      .translate((left + right) / 2, (low + high) / 2, (start + end) / 2)
      .applyMatrix4(onGround),
  });
  const half = widthM / 2;
  const parts = [block(isRoad ? TARMAC : FLOOR, [from, to], [-half, half], [CLEAR, FLOOR_M])];
  const parapetM = isRoad ? LOW_PARAPET : PARAPET.height;
  for (const side of [-1, 1]) {
    const edge = [side * half, side * (half - PARAPET.thickness)].sort((one, other) => one - other);
    parts.push(block(STEEL, [from, to], edge as [number, number], [CLEAR - 0.1, FLOOR_M + parapetM]));
  }
  for (const end of [from, to]) {
    const outwards = Math.sign(end);
    const foot = [end - outwards * PIER, end].sort((one, other) => one - other) as [number, number];
    parts.push(block(CONCRETE, foot, [-half, -half + PIER], [0, CLEAR]));
    parts.push(block(CONCRETE, foot, [half - PIER, half], [0, CLEAR]));
    if (!isRoad) parts.push(...stairs(end, outwards, half, onGround));
  }
  return parts;
}

/** Down to the ground, away from the road. */
function stairs(end: number, outwards: number, half: number, onGround: Matrix4): Part<string>[] {
  const { run, width } = STAIRS;
  const slope = Math.atan2(FLOOR_M, run);
  const flight = (tag: string, x: number, wide: number, high: number, above: number): Part<string> => ({
    tag,
    geometry: new BoxGeometry(wide, high, Math.hypot(run, FLOOR_M))
      .rotateX(outwards * slope)
      .translate(x, FLOOR_M / 2 + above, end + (outwards * run) / 2)
      .applyMatrix4(onGround),
  });
  const middle = half - width / 2;
  return [
    flight(FLOOR, middle, width, 0.35, -0.2),
    flight(STEEL, middle - width / 2, 0.1, 1, 0.4),
    flight(STEEL, middle + width / 2, 0.1, 1, 0.4),
  ];
}

/** On the outside of both parapets. */
function signsOf(bridges: readonly Bridge[]): BufferGeometry {
  const positions: number[] = [];
  const uvs: number[] = [];
  const low = CLEAR - 0.1;
  const high = CLEAR + DECK + PARAPET.height;
  for (const { middle, direction, from, to, widthM, slant = 0 } of bridges) {
    for (const side of [-1, 1]) {
      const out = side * (widthM / 2 + 0.03);
      const shift = slant * out;
      // Seen from outside, the bridge runs to the left on one side and to the right on the other.
      const [left, right] = side > 0 ? [to, from] : [from, to];
      const corners = [
        [left, low, 0],
        [right, low, 0],
        [right, high, 1],
        [left, high, 1],
      ] as const;
      for (const corner of [0, 1, 2, 0, 2, 3]) {
        const [along, y, v] = corners[corner]!;
        const at = new Vector3(
          middle.x + (along + shift) * direction.x + out * direction.z,
          y,
          middle.z + (along + shift) * direction.z - out * direction.x,
        );
        positions.push(...at.toArray());
        uvs.push(0.5 - (side * along) / SIGN.metres, v);
      }
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute("position", new Float32BufferAttribute(positions, 3));
  geometry.setAttribute("uv", new Float32BufferAttribute(uvs, 2));
  geometry.computeVertexNormals();
  return geometry;
}

function nameOf({ record, meta }: TrackModel): string {
  return (record.name ?? meta.label).replace(LAYOUTS, "").toUpperCase();
}

function paintSign(name: string): HTMLCanvasElement {
  const canvas = createCanvas(SIGN.width, SIGN.height);
  const pen = canvas.getContext("2d")!;
  pen.fillStyle = SIGN.plate;
  pen.fillRect(0, 0, SIGN.width, SIGN.height);
  Object.assign(pen, {
    font: SIGN_FONT,
    textAlign: "center",
    textBaseline: "middle",
    fillStyle: SIGN.letters,
  });
  pen.translate(SIGN.width / 2, SIGN.height / 2 + 2);
  pen.scale(0.5, 0.5);
  pen.fillText(name, 0, 0, 0.7 * SIGN.width);
  return canvas;
}

function between(one: GroundPoint, other: GroundPoint): GroundPoint {
  return { x: (one.x + other.x) / 2, z: (one.z + other.z) / 2 };
}
