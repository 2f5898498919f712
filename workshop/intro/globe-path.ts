// Writes the ways of the film's globe and of the boards beside it: node workshop/run.mjs workshop/intro/globe-path.ts
// The rows given here are exact; everything between them is one smooth way.

import { writeFileSync } from "node:fs";
import { Euler, MathUtils, Quaternion, Vector3 } from "three";
import type { GlobeKey, PlacardRecord } from "../../public/broadcast/intro-2/timeline";
import { smoothstep } from "../../public/js/scene/numbers";
import { type PathRow, smoothPath } from "./smooth-path";

const TARGET = "public/broadcast/intro-2/assets";

type Rotation = [x: number, y: number, z: number, w: number];
const ROTATIONS: readonly [t: number, rotation: Rotation][] = [
  [0, [0.1143, -0.892, -0.1624, 0.4062]],
  [1.8, [-0.0147, -0.5951, 0.0125, 0.8034]],
  [1.9, [0.0121, 0.5554, -0.0084, -0.8314]],
  [4.5, [-0.134, -0.5759, -0.1073, -0.7993]],
  [8.1, [0.061, -0.7382, 0.014, 0.6717]],
  [11.5, [0.3972, -0.0641, 0.0222, 0.9152]],
  [12.7363, [0.3933, -0.063, 0.0232, 0.917]],
];
/** The longitude that faces the viewer, unwrapped: the globe turns westwards all the way. */
const TURNS = [0, 0, 0, 0, -360, -360, -360];
/** Slows down towards its rest ever more softly, from a place that it has at a moment. */
const settling = (
  from: number,
  rate: number,
  place: number[],
  rest: number[],
  moments: number[],
): PathRow[] =>
  moments.map((t) => ({
    t,
    values: place.map((value, i) => rest[i]! + (value - rest[i]!) * Math.exp((from - t) * rate)),
  }));

const turning = smoothPath(
  [
    ...ROTATIONS.map(([t, rotation], i) => {
      const { x, y, z } = new Euler().setFromQuaternion(new Quaternion(...rotation).normalize(), "ZXY");
      return {
        t,
        values: [-MathUtils.radToDeg(y) + TURNS[i]!, MathUtils.radToDeg(x), MathUtils.radToDeg(z)],
      };
    }),
    // It is nearly at rest before the country's name comes.
    ...settling(9, 1.73, [-315.7, 25, 7], [-348.71, 46.4, 7.63], [9, 9.5, 10, 10.6]),
  ].sort((one, other) => one.t - other.t),
);
const across = way(
  [0, 802, 0],
  [1.8, 794.7589],
  [1.9, 791.0428],
  [4.5, 650.209],
  [6.7, 627, 0],
  [8.1, 638.6557],
  ...settling(8.85, 1.25, [708], [800.4638], [8.85, 9.4, 10, 10.7]).map(
    ({ t, values }) => [t, values[0]!] as const,
  ),
  [11.5, 800.4638, 0],
  [12.7363, 802],
);
const down = way(
  [0, 465],
  [1.8, 476.0925],
  [1.9, 471.7251],
  [2.5, 455],
  [4.5, 444.9685, 0],
  [8.1, 450.4464, 0],
  [11.5, 446.3327, 0],
  [12.35, 448, 8],
  [12.5333, 480.9168],
  [12.6667, 783.2701],
  [12.7363, 1150],
);
const wide = way(
  [0, 282],
  [1.8, 386.6],
  [1.9, 398.5233],
  [2.5, 420],
  [4.5, 407.7675],
  [8.1, 421.2173],
  [11.5, 421.2902],
  [12.7363, 422.7729],
);
const high = way(
  [0, 282],
  [1.8, 386.6],
  [1.9, 397.5859],
  [2.5, 418.5],
  [4.5, 404.7944],
  [8.1, 419.3696],
  [11.5, 420.273],
  [12.7363, 424.0446],
);
const lens = way(
  [0, 0.1815829, 0],
  [1.8, 0.1815829, 0],
  [1.9, 0.1760636],
  [2.9, 0.1598, 0],
  [4.5, 0.1796225],
  [6.3, 0.2033, 0],
  [8.1, 0.1633671, 0],
  [11.5, 0.1842337],
  [12.7363, 0.1812547],
);

function way(...rows: (readonly [t: number, value: number, speed?: number])[]): (t: number) => number {
  const path = smoothPath(
    rows.map(([t, value, speed]) => ({ t, values: [value], ...(speed !== undefined && { speed: [speed] }) })),
  );
  return (t) => path(t)[0]!;
}

/** How far from the globe's middle a board is hinged. */
const CLEARANCE = 1.1;

const moments = [
  ...Array.from({ length: 55 }, (_, i) => i / 30),
  ...Array.from({ length: 103 }, (_, i) => 1.9 + i / 10),
  ...Array.from({ length: 17 }, (_, i) => 12.1 + (i + 1) / 30),
  12.7363,
].map((t) => rounded(t, 4));
const keys = moments.map(
  (t): GlobeKey => ({
    t,
    center: [rounded(across(t), 4), rounded(down(t), 4)],
    radius: [rounded(wide(t), 4), rounded(high(t), 4)],
    rotation: rotationAt(t),
    perspective: rounded(lens(t), 7),
  }),
);
write("globe-motion", keys);

function rotationAt(t: number): Rotation {
  const given = ROTATIONS.find(([at]) => at === t);
  if (given) return given[1];
  const [heading, latitude, roll] = turning(t).map(MathUtils.degToRad) as [number, number, number];
  const { x, y, z, w } = new Quaternion().setFromEuler(new Euler(latitude, -heading, roll, "ZXY"));
  return [x, y, z, w].map((part) => rounded(part, 6)) as Rotation;
}

type Corner = readonly [x: number, y: number];

/**
 * Each board stands out from the globe like a door and is carried around with it: it comes edge-on over the globe, faces the viewer
 * beside it and goes on behind it. The angles lead there, in degrees, from the moment at which its corners are given.
 */
interface Board {
  id: string;
  size: [width: number, height: number];
  from: number;
  keys: number;
  at: number;
  corners: readonly [Corner, Corner, Corner, Corner];
  swing: (t: number) => number;
  /** How far it has left towards the upper right, where it doesn't go behind the globe. */
  leaving?: (t: number) => number;
}
const BOARDS: readonly Board[] = [
  {
    id: "middle-east",
    size: [360, 255],
    from: 1.85,
    keys: 89,
    at: 3.3167,
    corners: [
      [1095.8, 246.7],
      [1407.6, 249.3],
      [1390.5, 467.5],
      [1087.6, 460.7],
    ],
    swing: way([1.85, -76.5, 0], [2.14, -75], [2.6, -8], [3.3167, 0], [3.45, 3], [4.05, 80], [4.7833, 118]),
  },
  {
    id: "europe",
    size: [360, 360],
    from: 3.2,
    keys: 83,
    at: 4.5667,
    corners: [
      [1086.1, 190.8],
      [1401.9, 191.6],
      [1374.6, 494.1],
      [1074.3, 491.2],
    ],
    swing: way([3.2, -87.5, 0], [3.4, -86], [3.95, -9], [4.5667, 0], [4.88, 4], [5.4, 78], [5.9333, 118]),
  },
  {
    id: "americas",
    size: [360, 285],
    from: 4.1,
    keys: 86,
    at: 5.5333,
    corners: [
      [1072.2, 197.7],
      [1389.4, 197.9],
      [1372.2, 437.8],
      [1062.4, 438.1],
    ],
    swing: way([4.1, -92, 0], [4.78, -91], [5.28, -7], [5.5333, 0], [6.4, 9], [6.9333, 112]),
  },
  {
    id: "asia",
    size: [430, 255],
    from: 6.87,
    keys: 78,
    at: 8.17,
    corners: [
      [1012.2, 198.6],
      [1410.4, 144.7],
      [1433.9, 371],
      [1035.2, 410.7],
    ],
    swing: way([6.87, -63.5, 0], [6.94, -62], [7.36, -8], [8.17, 0], [8.7, 3], [9.4367, 12]),
    leaving: (t) => smoothstep(8.6, 9.4367, t) ** 1.4,
  },
];

write(
  "placards",
  BOARDS.map(
    (board): PlacardRecord => ({
      id: board.id,
      size: board.size,
      keys: Array.from({ length: board.keys }, (_, i) => {
        const t = board.from + i / 30;
        return { t: rounded(t, 4), h: poseOf(board, t) };
      }),
    }),
  ),
);

/** As seen from the eye: to the right, down and into the depth, in globe radii. */
function poseOf({ size, corners, at, swing, leaving }: Board, t: number): number[] {
  const flat = homography(corners, size);
  const given = lensAt(at);
  const column = (i: number) =>
    new Vector3(
      (flat[i]! - given.x * flat[i + 6]!) / given.focus,
      (flat[i + 3]! - given.y * flat[i + 6]!) / given.focus,
      flat[i + 6]!,
    );
  const [right, below, corner] = [column(0), column(1), column(2)];
  // A flat picture says nothing of its own distance: the board hangs beside the globe, or just before it.
  const aside = (corner.x / corner.z) * given.distance;
  const nearer = Math.sqrt(Math.max(0, CLEARANCE ** 2 - aside ** 2));
  const scale = (given.distance - nearer) / corner.z;
  const axis = new Vector3(0, 0, given.distance);
  const down = new Vector3(0, 1, 0);
  const angle = MathUtils.degToRad(-swing(t));
  for (const part of [right, below, corner]) part.multiplyScalar(scale);
  corner.sub(axis);
  for (const part of [right, below, corner]) part.applyAxisAngle(down, angle);
  const now = lensAt(t);
  corner.z += now.distance;
  const left = leaving?.(t) ?? 0;
  corner.add(new Vector3(1.1 * left, -1.2 * left, -0.3 * left));
  const h = [right, below, corner].map((part) => [
    now.focus * part.x + now.x * part.z,
    now.focus * part.y + now.y * part.z,
    part.z,
  ]);
  return [0, 1, 2].flatMap((row) => h.map((part) => Number((part[row]! / corner.z).toPrecision(8))));
}

function lensAt(t: number) {
  const perspective = lens(t);
  const focus = (wide(t) * Math.sqrt(1 - perspective ** 2)) / perspective;
  return { x: across(t), y: down(t), focus, distance: 1 / perspective };
}

/** Lays a face, in its own pixels, onto four corners of the frame, clockwise from the upper left. */
function homography(corners: Board["corners"], [width, height]: Board["size"]): number[] {
  const [[ax, ay], [bx, by], [cx, cy], [dx, dy]] = corners;
  const [x1, x2, x3] = [bx - cx, dx - cx, ax - bx + cx - dx];
  const [y1, y2, y3] = [by - cy, dy - cy, ay - by + cy - dy];
  const area = x1 * y2 - x2 * y1;
  const g = (x3 * y2 - x2 * y3) / area;
  const h = (x1 * y3 - x3 * y1) / area;
  return [
    (bx - ax + g * bx) / width,
    (dx - ax + h * dx) / height,
    ax,
    (by - ay + g * by) / width,
    (dy - ay + h * dy) / height,
    ay,
    g / width,
    h / height,
    1,
  ];
}

function rounded(value: number, digits: number): number {
  return Number(value.toFixed(digits));
}

function write(name: string, rows: readonly unknown[]): void {
  writeFileSync(`${TARGET}/${name}.json`, `[\n${rows.map((row) => JSON.stringify(row)).join(",\n")}\n]\n`);
}
