// The teams' yard: lorries in their colours with awnings between them. And the marshals' posts around the lap.

import { BoxGeometry, Matrix4, Mesh, MeshStandardMaterial, type Shape } from "three";
import { mergeParts, type Part, paintVertices } from "../scene/merge";
import { rng } from "../scene/numbers";
import type { GroundPoint } from "./track";
import { headingOf, type Venue } from "./venue";

/** Metres from side to side, the longer ones first. */
export interface Plot {
  middle: GroundPoint;
  along: GroundPoint;
  length: number;
  width: number;
}

/** Metres. Plots of other sizes hold houses. */
const POST = { most: 6, height: 2.7, roof: 0.35, eaves: 0.6 };
const LORRY = { shortest: 12, longest: 21, widest: 5.5, width: 2.55, height: 4, cab: 2.3 };
const TEAM = { widest: 16, awning: 3.3 };

/** Most lorries are white or silver. They must not outshine the cars. */
const TEAMS = [
  ["#b9bcc0", "#8e2226"],
  ["#8f949b", "#5c6168"],
  ["#c4c5c3", "#2d4a7c"],
  ["#2f4d80", "#9aa0a8"],
  ["#b4b7ba", "#b4b7ba"],
  ["#8a2327", "#a9adb2"],
  ["#34373d", "#8d9198"],
  ["#bfc0bd", "#35604a"],
  ["#a3a7ac", "#b0662c"],
] as const;
const CAB = "#2a2c31";
const HUT = "#b9bab6";
const HUT_ROOF = "#b4602a";

/** Returns what is left: everything else that has been built. */
export function buildPaddock({ scene, dayTint }: Venue, footprints: readonly Shape[]): Shape[] {
  const draw = rng(5);
  const parts: Part<string>[] = [];
  const houses = footprints.filter((footprint) => {
    const plot = plotOf(footprint);
    const built = plot ? partsOn(plot, draw) : [];
    parts.push(...built);
    return built.length === 0;
  });
  if (parts.length === 0) return houses;
  const { geometry, tags } = mergeParts(parts);
  const paint = new MeshStandardMaterial({ vertexColors: true, color: "#858a96", roughness: 0.6 });
  const mesh = new Mesh(
    paintVertices(geometry, tags, (colour) => colour),
    dayTint(paint, 4.1, 3.9, 3.4),
  );
  mesh.castShadow = mesh.receiveShadow = true;
  scene.add(mesh);
  return houses;
}

export function plotOf(footprint: Shape): Plot | undefined {
  const corners = footprint.getPoints().map(({ x, y }) => ({ x, z: -y }));
  if (corners.length !== 4 || footprint.holes.length > 0) return undefined;
  const [a, b, c, d] = corners as [GroundPoint, GroundPoint, GroundPoint, GroundPoint];
  const sides = [side(a, b), side(b, c)].sort((one, other) => other.length - one.length);
  const middle = { x: (a.x + b.x + c.x + d.x) / 4, z: (a.z + b.z + c.z + d.z) / 4 };
  return { middle, along: sides[0]!.along, length: sides[0]!.length, width: sides[1]!.length };
}

function side(from: GroundPoint, to: GroundPoint) {
  const length = Math.hypot(to.x - from.x, to.z - from.z);
  return { length, along: { x: (to.x - from.x) / length, z: (to.z - from.z) / length } };
}

/** Nothing on a plot for houses. */
function partsOn({ middle, along, length, width }: Plot, draw: () => number): Part<string>[] {
  const onGround = new Matrix4().makeRotationY(headingOf(along)).setPosition(middle.x, 0, middle.z);
  /** Its middle lies so far to the left and ahead, and its foot so high. */
  const block = (
    tag: string,
    [wide, high, long]: readonly [number, number, number],
    [left, ahead, foot]: readonly [number, number, number],
  ): Part<string> => ({
    tag,
    geometry: new BoxGeometry(wide, high, long)
      .translate(left, foot + high / 2, ahead)
      .applyMatrix4(onGround),
  });
  if (length < POST.most) {
    const roof = [width + POST.eaves, POST.roof, length + POST.eaves] as const;
    return [block(HUT, [width, POST.height, length], [0, 0, 0]), block(HUT_ROOF, roof, [0, 0, POST.height])];
  }
  if (length < LORRY.shortest || length > LORRY.longest || width > TEAM.widest) return [];
  const [trailer, awning] = TEAMS[Math.floor(draw() * TEAMS.length)]!;
  const lorry = (left: number) => [
    block(trailer, [LORRY.width, LORRY.height, length - LORRY.cab - 0.6], [left, -(LORRY.cab + 0.6) / 2, 0]),
    block(CAB, [LORRY.width, LORRY.height - 0.8, LORRY.cab], [left, (length - LORRY.cab) / 2, 0]),
  ];
  if (width < LORRY.widest) return lorry(0);
  const beside = (width - LORRY.width) / 2;
  const roof = [width - 2 * LORRY.width, 0.3, length - LORRY.cab - 2] as const;
  return [...lorry(-beside), ...lorry(beside), block(awning, roof, [0, -LORRY.cab / 2, TEAM.awning])];
}
