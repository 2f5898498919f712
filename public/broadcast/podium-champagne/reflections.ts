// What bottle, ink and pen reflect: the table, the wall and the sky, and two lamps of their own.

import {
  CubeCamera,
  Float32BufferAttribute,
  Group,
  HalfFloatType,
  MeshBasicMaterial,
  type Object3D,
  PlaneGeometry,
  PMREMGenerator,
  type Scene,
  type Texture,
  WebGLCubeRenderTarget,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from "three";
import { releaseScene } from "../../js/scene/release";
import { mesh } from "../podium-3d/materials";

/** By day, a blue horizon would lie across the dark glass. */
const SKY = 0.35;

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
  const { background, backgroundIntensity } = scene;
  const lamps = stripLights();
  scene.add(lamps);
  for (const each of hidden) each.visible = false;
  scene.background = sky;
  scene.backgroundIntensity = SKY;
  try {
    camera.update(renderer, scene);
    return generator.fromCubemap(target.texture);
  } finally {
    for (const each of hidden) each.visible = true;
    Object.assign(scene, { background, backgroundIntensity });
    lamps.removeFromParent();
    releaseScene(lamps);
    target.dispose();
    generator.dispose();
  }
}

/**
 * Two long lamps that only reflections show. They draw both edges of the glass. They fade upwards, which on the bottle is towards
 * the dark middle where the name stands.
 */
function stripLights(): Group {
  const lamps = new Group();
  const light = new MeshBasicMaterial({ vertexColors: true });
  for (const [x, y] of [
    [1.6, 0.2],
    [-2.6, 0.1],
  ] as const) {
    const strip = new PlaneGeometry(3.2, 0.6, 8, 12);
    const { uv } = strip.attributes;
    const shades = Array.from({ length: uv!.count }, (_, i) => {
      const level = 8 * (1 - uv!.getY(i)) ** 4 * Math.sin(Math.PI * uv!.getX(i));
      return [level, level, 1.1 * level];
    });
    strip.setAttribute("color", new Float32BufferAttribute(shades.flat(), 3));
    mesh(lamps, strip, light, x, y + 0.3, -1.45);
  }
  return lamps;
}
