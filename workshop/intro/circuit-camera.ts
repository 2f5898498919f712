// How the camera flies over the circuit. The plane is a drawing of the venue at a slant, so a homography of it says little to
// the eye. It is taken apart into what a camera on a crane does: where it points, how near it is, how steeply and from which side
// it looks. Each of these runs smoothly from one given moment to the next.

import { type Homography, projectPoint } from "../../public/broadcast/intro/plane";
import { FRAMING_POSES, PLANE_CENTER, SLANT } from "../../public/broadcast/intro/track-layout";
import { cameraScaleOf } from "../../public/broadcast/intro-3/scene-uniforms";
import { type CameraKey, DURATION, HEIGHT, WIDTH } from "../../public/broadcast/intro-3/timeline";
import { type Path, smoothPath } from "./smooth-path";

type Matrix = [number, number, number, number];

/** What a camera on a crane does. */
type Pose = [
  /** Where the plane's middle is seen, in pixels of the frame. */
  seenX: number,
  seenY: number,
  /** How near it is, as a logarithm, so that the camera approaches evenly. */
  near: number,
  /** Radians: how steeply, from which side and how level the camera looks. */
  steep: number,
  side: number,
  level: number,
  /** How fast things get smaller with distance, along both axes: in `FAR_UNIT` for each unit of the plane. */
  farX: number,
  farY: number,
];
/** So that no value of a pose is too small to be smoothed beside the others. */
const FAR_UNIT = 1e-4;

/**
 * Where the camera is at these moments, exact to the last digit: as nine numbers of a homography, row by row. At those in between, which
 * every circuit has to fit into, it is where `FRAMING_POSES` says.
 */
const GIVEN: readonly CameraKey[] = [
  // It comes down through the last clouds.
  { t: 0, h: [0.85042, 0.02081, 187.298, 0.006766, 0.012852, 270.006, 2.67744e-5, -7.72793e-5, 1] },
  // On its way around the circuit, and while the corners' numbers come.
  { t: 10, h: [0.95127, -0.14101, 79.253, 0.032737, 0.97196, -25.523, -2.7902e-5, 3.4718e-6, 1] },
  { t: 18, h: [0.67009, -0.70004, 448.378, 0.16193, 0.78046, -106.386, -1.472142e-4, 7.08721e-5, 1] },
  // It leaves over the horizon.
  { t: 21.4, h: [0.1562, -1.32703, 1068.647, -0.034556, 0.1872, 307.495, -3.498792e-4, 1.49189e-4, 1] },
  {
    t: DURATION,
    h: [0.05987, -1.40314, 1159.358, -0.16759, 0.10338, 463.099, -3.877244e-4, 1.928919e-4, 1],
  },
  ...FRAMING_POSES,
]
  .map(({ t, h }) => ({ t, h }))
  .toSorted((one, other) => one.t - other.t);

interface Waypoint {
  t: number;
  /** The place on the plane in the middle of the frame, and how large it is seen. */
  middle: readonly [x: number, y: number];
  scale: number;
  /** Degrees by which the plane is turned there. */
  turn: number;
}
/** What the camera does on the way. */
const WAYPOINTS: readonly Waypoint[] = [
  { t: 1, middle: [773, 532], scale: 0.84, turn: 0 },
  { t: 2, middle: [860, 380], scale: 0.7, turn: -1 },
  { t: 4, middle: [826, 436], scale: 1.01, turn: -3 },
  { t: 8, middle: [802, 449], scale: 1, turn: 0 },
  { t: 12, middle: [839, 446], scale: 0.94, turn: 4 },
  { t: 16, middle: [892, 453], scale: 0.84, turn: 9 },
  { t: 20, middle: [912, 484], scale: 0.64, turn: 19 },
  { t: 21, middle: [886, 460], scale: 0.38, turn: 22 },
];
/** As it tips over, it is a little ahead of where its way alone would have it. */
const AHEAD = { t: 21.6, as: 21.667 };

/** From here on the camera tips over. */
const TIPS_OVER = 21.2;

/** Ten a second, and thirty where the camera tips over. */
export function cameraKeys(): CameraKey[] {
  const path = cameraPath();
  const moments = [
    ...Array.from({ length: 10 * TIPS_OVER + 1 }, (_, i) => i / 10),
    ...Array.from({ length: 16 }, (_, i) => TIPS_OVER + (i + 1) / 30),
    DURATION,
  ];
  return moments.map((moment) => {
    const given = GIVEN.find(({ t }) => Math.abs(t - moment) < 1e-6);
    if (given) return given;
    const h = homographyOf(path(moment) as Pose).map((value) => Number(value.toPrecision(8)));
    return { t: Number(moment.toFixed(4)), h };
  });
}

function cameraPath(): Path {
  const given = GIVEN.map(({ t, h }) => ({ t, values: poseOf(h) }));
  const straight = smoothPath(given);
  const rows = WAYPOINTS.map((waypoint) => ({
    t: waypoint.t,
    values: aimed(straight(waypoint.t) as Pose, waypoint),
  }));
  rows.push({ t: AHEAD.t, values: straight(AHEAD.as) as Pose });
  return smoothPath([...given, ...rows].toSorted((one, other) => one.t - other.t));
}

/** By then nothing changes any more. */
const ROUNDS = 40;

/** The same pose as near and as turned as is asked, with this place in the middle of the frame. */
function aimed(pose: Pose, { middle, scale, turn }: Waypoint): Pose {
  let [seenX, seenY, near, steep, side, level, ...far] = pose;
  const view = () => homographyOf([seenX, seenY, near, steep, side, level, ...far]);
  // They change each other a little.
  for (let round = 0; round < ROUNDS; round++) {
    near += Math.log(scale / cameraScaleOf(view()));
    level += (turn * Math.PI) / 180 - Math.atan2(view()[3]!, view()[0]!);
    const [x, y] = projectPoint(view(), ...middle);
    seenX += WIDTH / 2 - x;
    seenY += HEIGHT / 2 - y;
  }
  return [seenX, seenY, near, steep, side, level, ...far];
}

function poseOf(h: Homography): Pose {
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
  const [side, level] = [(sum - difference) / 2, (sum + difference) / 2];
  return [seenX, seenY, near, steep, side, level, farX / FAR_UNIT, farY / FAR_UNIT];
}

function homographyOf([seenX, seenY, near, steep, side, level, ...far]: Pose): number[] {
  const [farX, farY] = far.map((each) => each * FAR_UNIT) as [number, number];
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
