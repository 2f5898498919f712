// The circuit's name, as high as a house, which the camera passes on its way out.

import { type CanvasTexture, Matrix3, type Mesh, type Texture } from "three";
import type { CircuitContent } from "../intro/circuit-content";
import { pictureTexture } from "../intro/circuit-pictures";
import type { CameraKey } from "../intro/plane";
import { canvas, loadImage } from "../intro/typography";
import { screenMesh } from "./geometry";
import type { SceneUniforms } from "./scene-uniforms";
import { HEIGHT, sampleCamera, WIDTH } from "./timeline";

export interface ExitWall {
  mesh: Mesh;
  texture: Texture;
  update(t: number): void;
}

const ASSETS = "/broadcast/intro-3/assets";
const FROM = 21.2;

export async function createExitWall(uniforms: SceneUniforms, content?: CircuitContent): Promise<ExitWall> {
  const response = await fetch(`${ASSETS}/exit-wall.json`);
  /** From the frame to the wall's picture. */
  const keys: CameraKey[] = await response.json();
  const texture = content?.wall ?? (await preparedWall());
  const screenToWall = { value: new Matrix3() };
  const mesh = screenMesh(WALL, { ...uniforms, map: { value: texture }, screenToWall }, 2);
  const view: number[] = [];
  return {
    mesh,
    texture,
    update(t) {
      mesh.visible = t >= FROM;
      if (!mesh.visible) return;
      screenToWall.value.fromArray(sampleCamera(keys, t, view)).transpose();
    },
  };
}

async function preparedWall(): Promise<CanvasTexture> {
  const image = await loadImage(`${ASSETS}/exit-wall.webp`);
  const surface = canvas(image.naturalWidth, image.naturalHeight);
  surface.drawImage(image, 0, 0);
  return pictureTexture(surface);
}

const WALL = `
uniform sampler2D map;
uniform mat3 screenToWall;
uniform float time;
void main() {
  vec3 place = screenToWall * vec3(vUv.x * ${WIDTH.toFixed(1)}, (1.0 - vUv.y) * ${HEIGHT.toFixed(1)}, 1.0);
  vec2 wall = place.xy / place.z / vec2(1904.0, 860.0);
  if (wall.y > 1.0) discard;
  gl_FragColor = texture2D(map, vec2(wall.x, 1.0 - max(wall.y, 0.0)));
  gl_FragColor.a *= smoothstep(21.2, 21.34, time);
}`;
