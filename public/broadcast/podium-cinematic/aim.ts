// Puts a camera where a moment of a shot has it: to draw from there, or to find out what it will see.

import type { PerspectiveCamera } from "three";
import type { MovingPose } from "./shots";

export function aim(
  camera: PerspectiveCamera,
  { position, target, yaw, pitch, roll, fov }: MovingPose,
): PerspectiveCamera {
  camera.position.set(...position);
  camera.lookAt(...target);
  camera.rotateY(yaw).rotateX(pitch).rotateZ(roll);
  camera.fov = fov;
  camera.updateProjectionMatrix();
  return camera;
}
