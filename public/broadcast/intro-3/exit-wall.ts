// The circuit's name, as high as a house, which the camera passes on its way out.

import { Matrix3, type Mesh, type Texture } from "three";
import type { CircuitContent } from "../intro/circuit-content";
import { WALL_PICTURE } from "../intro/circuit-pictures";
import { loadJson } from "../intro/load-json";
import type { CameraKey } from "../intro/plane";
import { within } from "../intro/span";
import { PLANE_CENTER } from "../intro/track-layout";
import { ORDER } from "./draw-order";
import { screenMesh } from "./geometry";
import type { SceneUniforms } from "./scene-uniforms";
import { EXIT, HEIGHT, sampleCamera, WIDTH } from "./timeline";

interface ExitWall {
  mesh: Mesh;
  texture: Texture;
  update(t: number): void;
}

const ASSETS = "/broadcast/intro-3/assets";

export async function createExitWall(uniforms: SceneUniforms, content: CircuitContent): Promise<ExitWall> {
  /** From the frame to the wall's picture. */
  const keys = await loadJson<CameraKey[]>(`${ASSETS}/exit-wall.json`);
  const texture = content.wall;
  const screenToWall = { value: new Matrix3() };
  const mesh = screenMesh(WALL, { ...uniforms, map: { value: texture }, screenToWall }, ORDER.exitWall);
  const view: number[] = [];
  return {
    mesh,
    texture,
    update(t) {
      mesh.visible = t >= EXIT.wall[0];
      if (!mesh.visible) return;
      screenToWall.value.fromArray(sampleCamera(keys, t, view)).transpose();
    },
  };
}

/** It stands where the land vanishes in the haze, and comes at the camera in the end. */
const WALL = `
uniform sampler2D map;
uniform mat3 screenToWall;
uniform mat3 screenToWorld;
uniform float time;
void main() {
  vec2 pixel = vec2(vUv.x, 1.0 - vUv.y) * vec2(${WIDTH.toFixed(1)}, ${HEIGHT.toFixed(1)});
  vec3 ground = screenToWorld * vec3(pixel, 1.0);
  float away = ground.z > 0.0 ? distance(ground.xy / ground.z, vec2(${PLANE_CENTER.join(".0, ")}.0)) : 1e6;
  float far = smoothstep(1100.0, 2600.0, away);
  float nearer = 1.0 + 2.4 * pow(smoothstep(21.36, 21.74, time), 1.6);
  // Towards its first letter.
  const vec2 AIM = vec2(180.0, 540.0);
  pixel = AIM + (pixel - AIM) / nearer;
  vec3 place = screenToWall * vec3(pixel, 1.0);
  // A little to the right, where its first letter stays in the frame.
  vec2 wall = (place.xy / place.z - vec2(110.0, 0.0)) / vec2(${WALL_PICTURE.width.toFixed(1)}, ${WALL_PICTURE.height.toFixed(1)});
  // The second band would only show the end of a name, below the horizon.
  gl_FragColor = texture2D(map, vec2(wall.x, 1.0 - clamp(wall.y, 0.0, ${(WALL_PICTURE.seen / WALL_PICTURE.height).toFixed(4)})));
  gl_FragColor.a = far * ${within(EXIT.wall)};
}`;
