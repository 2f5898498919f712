// Where the sun's shadows are worked out. One map for the whole stage leaves stairs on every sleeve that a close shot shows, so at each
// cut it is drawn anew for just what the shot sees.

import { Box3, type DirectionalLight, Matrix4, type PerspectiveCamera, Ray, Vector3 } from "three";
import { clamp } from "../../js/scene/numbers";
import { aim } from "./aim";
import type { MovingPose } from "./shots";

const STAGE = new Box3(new Vector3(-10.8, 0, -3.2), new Vector3(9.8, 9.7, 4.2));
/** Metres before what is sharp, where a blurred railing needs no shadow. */
const BEFORE_FOCUS = 1.2;
const MARGIN = 0.3;
const ACROSS = [-1, -0.5, 0, 0.5, 1];
/** How soft the sun's edge is on what lies close behind, in metres. */
const SOFT = 0.0045;

/** Leaves everything as it is where a shot doesn't show the stage. */
export function frameSun(sun: DirectionalLight, camera: PerspectiveCamera, ...poses: MovingPose[]): void {
  const seen = new Box3();
  const fromSun = new Matrix4()
    .lookAt(sun.position, sun.target.position, sun.up)
    .setPosition(sun.position)
    .invert();
  for (const pose of poses) {
    aim(camera, pose).updateMatrixWorld();
    for (const [x, y] of ACROSS.flatMap((x) => ACROSS.map((y) => [x, y] as const))) {
      const way = new Vector3(x, y, 0.5).unproject(camera).sub(camera.position).normalize();
      const begin = camera.position.clone().addScaledVector(way, Math.max(0, pose.focus - BEFORE_FOCUS));
      const end = begin.clone().addScaledVector(way, 200);
      const first = STAGE.containsPoint(begin)
        ? begin
        : new Ray(begin, way).intersectBox(STAGE, new Vector3());
      const last = new Ray(end, way.clone().negate()).intersectBox(STAGE, new Vector3());
      if (!first || !last) continue;
      for (const point of [first, last]) seen.expandByPoint(point.clone().applyMatrix4(fromSun));
    }
  }
  if (seen.isEmpty()) return;

  const { min, max } = seen.expandByScalar(MARGIN);
  const { shadow } = sun;
  Object.assign(shadow.camera, { left: min.x, right: max.x, bottom: min.y, top: max.y });
  shadow.camera.updateProjectionMatrix();
  const texel = Math.max(max.x - min.x, max.y - min.y) / shadow.mapSize.width;
  shadow.radius = clamp(SOFT / texel, 1.5, 5);
  shadow.normalBias = 3 * texel;
  shadow.bias = (-2 * texel) / (shadow.camera.far - shadow.camera.near);
}
