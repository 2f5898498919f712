// How the camera flies over the circuit. The plane is a drawing of the venue at a slant, so a homography of it says little to
// the eye. It is taken apart into what a camera on a crane does: where it points, how near it is, how steeply and from which side
// it looks. Each of these runs smoothly from one given moment to the next.

import { type Homography, projectPoint } from "../../public/broadcast/intro/plane";
import { PLANE_CENTER, SLANT } from "../../public/broadcast/intro/track-layout";
import { cameraScaleOf } from "../../public/broadcast/intro-3/scene-uniforms";
import { type CameraKey, DURATION, HEIGHT, WIDTH } from "../../public/broadcast/intro-3/timeline";
import { type Path, smoothPath } from "./smooth-path";

type Matrix = [number, number, number, number];

/** Exact to the last digit. */
const GIVEN: readonly CameraKey[] = [
  { t: 0, h: [0.85042, 0.02081, 187.298, 0.006766, 0.012852, 270.006, 2.67744e-5, -7.72793e-5, 1] },
  {
    t: 3.2,
    h: [0.9096756, 0.2098349, -1.266358, -0.03138284, 0.8822419, 129.6297, 0.0000344123, 0.0000992787, 1],
  },
  {
    t: 6.5,
    h: [1.029688, 0.1076089, -68.5422, -0.02670386, 1.010618, 31.16137, 0.0000217744, 0.0000013232, 1],
  },
  {
    t: 7.7,
    h: [1.007176, 0.02301497, -14.71037, -0.005578764, 1.003214, 6.053904, 0.0000046881, -2.48e-8, 1],
  },
  { t: 10, h: [0.95127, -0.14101, 79.253, 0.032737, 0.97196, -25.523, -2.7902e-5, 3.4718e-6, 1] },
  {
    t: 17.5,
    h: [0.6957989, -0.6671872, 408.7339, 0.152565, 0.798845, -103.8588, -0.0001379605, 0.0000589857, 1],
  },
  { t: 18, h: [0.67009, -0.70004, 448.378, 0.16193, 0.78046, -106.386, -1.472142e-4, 7.08721e-5, 1] },
  {
    t: 18.5,
    h: [0.643437, -0.7315258, 487.6912, 0.1701761, 0.7599251, -106.483, -0.0001561079, 0.0000820906, 1],
  },
  {
    t: 20.3,
    h: [0.4848537, -0.9408577, 701.4283, 0.1949573, 0.5993983, -89.30196, -0.0002154401, 0.000119203, 1],
  },
  {
    t: 21.4,
    h: [0.1562, -1.32703, 1068.647, -0.034556, 0.1872, 307.495, -3.498792e-4, 1.49189e-4, 1],
  },
  {
    t: DURATION,
    h: [0.05987, -1.40314, 1159.358, -0.16759, 0.10338, 463.099, -3.877244e-4, 1.928919e-4, 1],
  },
];

/** What the camera does on the way: the place on the plane in the middle of the frame, and how large it is seen. */
const WAYPOINTS = [
  { t: 1, middle: [773, 532], scale: 0.82 },
  { t: 2, middle: [835, 420], scale: 0.825 },
] as const;

/** Ten a second, and more of them where the camera tips over. */
export function cameraKeys(): CameraKey[] {
  const path = cameraPath();
  const moments = [
    ...Array.from({ length: 213 }, (_, i) => i / 10),
    ...Array.from({ length: 16 }, (_, i) => 21.2 + (i + 1) / 30),
    DURATION,
  ];
  return moments.map((moment) => {
    const given = GIVEN.find(({ t }) => Math.abs(t - moment) < 1e-6);
    if (given) return given;
    const h = homographyOf(path(moment)).map((value) => Number(value.toPrecision(8)));
    return { t: Number(moment.toFixed(4)), h };
  });
}

function cameraPath(): Path {
  const given = GIVEN.map(({ t, h }) => ({ t, values: poseOf(h) }));
  const straight = smoothPath(given);
  const rows = WAYPOINTS.map(({ t, middle, scale }) => ({
    t,
    values: aimed(straight(t), middle, scale),
  }));
  return smoothPath([...given, ...rows].toSorted((one, other) => one.t - other.t));
}

/** The same pose from as near as is asked, with this place in the middle of the frame. */
function aimed(pose: readonly number[], middle: readonly [number, number], scale: number): number[] {
  const aim = [...pose];
  // Both change each other a little.
  for (let round = 0; round < 40; round++) {
    aim[2]! += Math.log(scale / cameraScaleOf(homographyOf(aim)));
    const [x, y] = projectPoint(homographyOf(aim), ...middle);
    aim[0]! += WIDTH / 2 - x;
    aim[1]! += HEIGHT / 2 - y;
  }
  return aim;
}

/**
 * Where the plane's middle is seen; how near (as a logarithm, so that it approaches evenly); how steeply, from which side and how
 * level the camera looks; and how fast things get smaller with distance, along both axes.
 */
function poseOf(h: Homography): number[] {
  const [x, y] = PLANE_CENTER;
  const weight = h[6]! * x + h[7]! * y + h[8]!;
  const [seenX, seenY] = projectPoint(h, x, y);
  const [farX, farY] = [h[6]! / weight, h[7]! / weight];
  const [a, b, c, d] = times(
    [
      h[0]! / weight - seenX * farX,
      h[1]! / weight - seenX * farY,
      h[3]! / weight - seenY * farX,
      h[4]! / weight - seenY * farY,
    ],
    [1, SLANT.shift, 0, SLANT.squash],
  );
  // A circle on the ground is seen as an ellipse, which tells how steeply it is looked at.
  const even = Math.hypot((a + d) / 2, (c - b) / 2);
  const uneven = Math.hypot((a - d) / 2, (c + b) / 2);
  const sum = Math.atan2(c - b, a + d);
  const difference = Math.atan2(c + b, a - d);
  const [near, steep] = [Math.log(even + uneven), Math.asin((even - uneven) / (even + uneven))];
  return [seenX, seenY, near, steep, (sum - difference) / 2, (sum + difference) / 2, farX * 1e4, farY * 1e4];
}

function homographyOf(pose: readonly number[]): number[] {
  const [seenX, seenY, near, steep, side, level, far, farDown] = pose as [
    ...[number, number, number, number, number, number, number, number],
  ];
  const [farX, farY] = [far / 1e4, farDown / 1e4];
  const wide = Math.exp(near);
  const ground = times(times(turned(level), [wide, 0, 0, wide * Math.sin(steep)]), turned(side));
  const [a, b, c, d] = times(ground, [1, -SLANT.shift / SLANT.squash, 0, 1 / SLANT.squash]);
  const [x, y] = PLANE_CENTER;
  const rows = [
    [a + seenX * farX, b + seenX * farY, seenX],
    [c + seenY * farX, d + seenY * farY, seenY],
    [farX, farY, 1],
  ].map(([first, second, middle]) => [first!, second!, middle! - first! * x - second! * y]);
  return rows.flat().map((value) => value / rows[2]![2]!);
}

function turned(angle: number): Matrix {
  const [sine, cosine] = [Math.sin(angle), Math.cos(angle)];
  return [cosine, -sine, sine, cosine];
}

function times([a, b, c, d]: Matrix, [e, f, g, h]: Matrix): Matrix {
  return [a * e + b * g, a * f + b * h, c * e + d * g, c * f + d * h];
}
