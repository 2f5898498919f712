// What glass, foil and ink reflect: the table, the wall and the sky.

import {
  CubeCamera,
  HalfFloatType,
  type Object3D,
  PMREMGenerator,
  type Scene,
  type Texture,
  WebGLCubeRenderTarget,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from "three";

/** All around `centre`, without the `hidden`. Dispose of it with the scene. */
export function captureReflections(
  renderer: WebGLRenderer,
  scene: Scene,
  sky: Texture,
  centre: Object3D,
  hidden: readonly Object3D[],
): WebGLRenderTarget {
  const target = new WebGLCubeRenderTarget(256, { type: HalfFloatType });
  const generator = new PMREMGenerator(renderer);
  const camera = new CubeCamera(0.04, 30, target);
  camera.position.copy(centre.position);
  const { background } = scene;
  for (const each of hidden) each.visible = false;
  scene.background = sky;
  try {
    camera.update(renderer, scene);
    return generator.fromCubemap(target.texture);
  } finally {
    for (const each of hidden) each.visible = true;
    scene.background = background;
    target.dispose();
    generator.dispose();
  }
}
