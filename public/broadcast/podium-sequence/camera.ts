// How the podium's camera travels through each segment of the older cut.

import { smoothstep } from "../../js/scene/numbers";
import type { Point } from "../podium-3d/materials";
import { CAMERA_SHOTS, type CameraShot } from "../podium-3d/scene";

const TRAVEL: Readonly<Record<CameraShot, Point>> = {
  crowd: [1.2, -0.35, -0.8],
  broadcast: [-0.65, -0.12, -0.85],
  anthem: [0.3, 0.05, -0.35],
  podium: [-0.4, -0.05, -0.65],
};

export function cameraAt(
  shot: CameraShot,
  localTime: number,
  duration: number,
): { position: Point; target: Point; fov: number } {
  const { position, target, fov } = CAMERA_SHOTS[shot];
  const share = smoothstep(0, duration, localTime);
  const [x, y, z] = TRAVEL[shot].map((way, axis) => position[axis]! + way * share);
  return { position: [x!, y!, z!], target: [...target], fov };
}
