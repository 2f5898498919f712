// A blurred picture of the venue, which is seen through the circuit while that stands up as glass.

import {
  type Camera,
  LinearFilter,
  OrthographicCamera,
  Scene,
  type Texture,
  Vector2,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import { screenMesh } from "./geometry";
import { HEIGHT, WIDTH } from "./timeline";

/** The ground and its buildings; everything else is on the other layer, and not seen through the glass. */
export const GROUND_LAYER = 0;
export const CIRCUIT_LAYER = 1;

const SHARE = 0.75;
const STEP = 1.4;

export interface FrostedGlass {
  targets: readonly WebGLRenderTarget[];
  uniforms: { glassBackground: { value: Texture }; glassViewport: { value: Vector2 } };
  /** Pixels of the drawing buffer. */
  resize(width: number, height: number): void;
  capture(scene: Scene, camera: Camera): void;
  dispose(): void;
}

/** For fragment shaders; `bend` is in pixels of the frame. */
export const frostedWall = `
uniform sampler2D glassBackground;
uniform vec2 glassViewport;
vec3 throughGlass(vec2 bend) {
  return texture2D(glassBackground, gl_FragCoord.xy / glassViewport + bend / vec2(${WIDTH.toFixed(1)}, ${HEIGHT.toFixed(1)})).rgb;
}`;

export function createFrostedGlass(renderer: WebGLRenderer): FrostedGlass {
  const options = { minFilter: LinearFilter, magFilter: LinearFilter };
  const sharp = new WebGLRenderTarget(1, 1, options);
  const halfway = new WebGLRenderTarget(1, 1, { ...options, depthBuffer: false });
  const blurs = [
    { from: sharp, to: halfway, step: new Vector2(STEP / WIDTH, 0) },
    { from: halfway, to: sharp, step: new Vector2(0, STEP / HEIGHT) },
  ].map(({ from, to, step }) => {
    const mesh = screenMesh(BLUR, { map: { value: from.texture }, blurStep: { value: step } });
    return { mesh, to, scene: new Scene().add(mesh) };
  });
  const flat = new OrthographicCamera();
  const glassViewport = { value: new Vector2(1, 1) };
  return {
    targets: [sharp, halfway],
    uniforms: { glassBackground: { value: sharp.texture }, glassViewport },
    resize(width, height) {
      glassViewport.value.set(width, height);
      const size = [width, height].map((side) => Math.max(1, Math.round(SHARE * side)));
      for (const target of [sharp, halfway]) target.setSize(size[0]!, size[1]!);
    },
    capture(scene, camera) {
      const before = { target: renderer.getRenderTarget(), autoClear: renderer.autoClear };
      const layers = camera.layers.mask;
      renderer.autoClear = true;
      camera.layers.set(GROUND_LAYER);
      renderer.setRenderTarget(sharp);
      renderer.render(scene, camera);
      camera.layers.mask = layers;
      for (const blur of blurs) {
        renderer.setRenderTarget(blur.to);
        renderer.render(blur.scene, flat);
      }
      renderer.setRenderTarget(before.target);
      renderer.autoClear = before.autoClear;
    },
    dispose() {
      for (const target of [sharp, halfway]) target.dispose();
      for (const { mesh } of blurs) {
        mesh.geometry.dispose();
        mesh.material.dispose();
      }
    },
  };
}

const BLUR = `
uniform sampler2D map;
uniform vec2 blurStep;
void main() {
  vec3 sum = vec3(0.0);
  float weights = 0.0;
  for (float i = -7.0; i <= 7.0; i++) {
    float weight = exp(-i * i / 24.0);
    sum += weight * texture2D(map, vUv + i * blurStep).rgb;
    weights += weight;
  }
  gl_FragColor = vec4(sum / weights, 1.0);
}`;
