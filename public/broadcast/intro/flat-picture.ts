// A part of the film that is one painted picture, with a fade at each end.

import { CanvasTexture, LinearFilter, OrthographicCamera, Scene, type WebGLRenderer } from "three";
import { holdingOf } from "../../js/scene/card-memory";
import { clamp } from "../../js/scene/numbers";
import { screenMesh } from "../intro-3/geometry";
import type { IntroScenePart } from "./composition";
import { STAGE } from "./palette";
import type { Surface } from "./typography";

export interface PictureFades {
  /** Seconds. */
  duration: number;
  /** How bright the flat grey is that it comes from, and how long it takes. */
  enter: { from: number; seconds: number };
  /** From when on it leaves into the dark of the stage. */
  leavesAt: number;
}

export async function createFlatPicture(
  renderer: WebGLRenderer,
  { canvas }: Surface,
  { duration, enter, leavesAt }: PictureFades,
): Promise<IntroScenePart> {
  const map = new CanvasTexture(canvas);
  // The picture is as the film was designed, and usually shown a little larger.
  Object.assign(map, { minFilter: LinearFilter, generateMipmaps: false });
  const time = { value: 0 };
  const picture = screenMesh(
    `
uniform sampler2D map;
uniform float time;
void main() {
  vec3 colour = texture2D(map, vUv).rgb;
  colour = mix(vec3(${enter.from.toFixed(3)}), colour, smoothstep(0.0, ${enter.seconds.toFixed(4)}, time));
  colour = mix(colour, ${STAGE}, smoothstep(${leavesAt.toFixed(4)}, ${duration.toFixed(4)}, time));
  gl_FragColor = vec4(colour, 1.0);
}`,
    { map: { value: map }, time },
  );
  const scene = new Scene().add(picture);
  const camera = new OrthographicCamera();

  function dispose(): void {
    map.dispose();
    picture.geometry.dispose();
    picture.material.dispose();
  }

  try {
    renderer.initTexture(map);
    await renderer.compileAsync(scene, camera);
  } catch (error) {
    dispose();
    throw error;
  }
  return {
    ...holdingOf([scene]),
    renderer,
    scene,
    renderAt(localTime) {
      time.value = clamp(localTime, 0, duration);
      renderer.setRenderTarget(null);
      renderer.render(scene, camera);
    },
    resize() {},
    dispose,
  };
}
