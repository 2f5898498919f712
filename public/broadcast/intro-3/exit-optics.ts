// The lens on the way out: the picture blurs along the camera's way, the more the faster it goes.

import {
  type Camera,
  DepthTexture,
  OrthographicCamera,
  Scene,
  UnsignedShortType,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import { within } from "../intro/span";
import { screenMesh } from "./geometry";
import { EXIT } from "./timeline";

interface ExitOptics {
  targets: readonly WebGLRenderTarget[];
  /** Pixels of the drawing buffer. */
  resize(width: number, height: number): void;
  render(scene: Scene, camera: Camera, t: number): void;
  dispose(): void;
}

export function createExitOptics(renderer: WebGLRenderer): ExitOptics {
  // Buildings are far enough apart for depths of half the size, and there are four for each pixel.
  const depthTexture = new DepthTexture(1, 1, UnsignedShortType);
  const target = new WebGLRenderTarget(1, 1, { samples: 4, depthTexture, resolveDepthBuffer: false });
  const time = { value: 0 };
  const lens = screenMesh(LENS, { map: { value: target.texture }, time });
  const picture = new Scene().add(lens);
  const flat = new OrthographicCamera();
  return {
    targets: [target],
    resize: (width, height) => target.setSize(width, height),
    render(scene, camera, t) {
      renderer.setRenderTarget(t < EXIT.blur[0] ? null : target);
      renderer.render(scene, camera);
      if (t < EXIT.blur[0]) return;
      time.value = t;
      renderer.setRenderTarget(null);
      renderer.render(picture, flat);
    },
    dispose() {
      target.dispose();
      lens.geometry.dispose();
      lens.material.dispose();
    },
  };
}

/** Nothing at first, so that the picture doesn't jump when it begins to go through here. */
const LENS = `
uniform sampler2D map;
uniform float time;
const float READINGS = 14.0;
void main() {
  float speed = ${within(EXIT.blur)};
  vec2 way = (vUv - vec2(0.5, 0.52)) * 0.16 * speed;
  vec3 sum = vec3(0.0);
  float weights = 0.0;
  for (float i = 0.0; i < READINGS; i++) {
    float weight = 1.0 - i / 20.0;
    sum += weight * texture2D(map, vUv - way * i / READINGS).rgb;
    weights += weight;
  }
  gl_FragColor = vec4(sum / weights, 1.0);
}`;
