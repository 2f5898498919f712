// What the four scenes can share on the graphics card, since only one of them is on air at a time. Each for itself, their skies and
// shadows would take more of its memory than everything else together.

import {
  DepthTexture,
  type DirectionalLight,
  HalfFloatType,
  LessEqualCompare,
  LinearFilter,
  RedFormat,
  type Scene,
  type SpotLight,
  type Texture,
  UnsignedShortType,
  WebGLCubeRenderTarget,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";

/** All scenes that have this sky behind them see one picture of it from now on, and the sky itself goes. */
export function shareSky(
  renderer: WebGLRenderer,
  sky: Texture,
  scenes: readonly Scene[],
): WebGLCubeRenderTarget {
  // Four of its six sides go once around: no side shows more than half of the picture's height.
  const { height } = sky.image as { height: number };
  const around = new WebGLCubeRenderTarget(height / 2, { type: HalfFloatType, depthBuffer: false });
  around.fromEquirectangularTexture(renderer, sky);
  for (const scene of scenes) if (scene.background === sky) scene.background = around.texture;
  sky.dispose();
  return around;
}

/** Shadows are drawn anew whenever another scene begins. */
export function shareShadowMaps(scenes: readonly Scene[]): void {
  const maps = new Map<number, WebGLRenderTarget>();
  for (const scene of scenes) {
    scene.traverse((object) => {
      const { castShadow, shadow } = object as DirectionalLight | SpotLight;
      if (!castShadow || !shadow) return;
      const size = shadow.mapSize.width;
      const map = maps.get(size) ?? shadowMap(size);
      maps.set(size, map);
      shadow.map?.dispose();
      shadow.map = map;
      // The library does so when it makes a map itself.
      shadow.camera.updateProjectionMatrix();
    });
  }
}

/** As the library makes them, but for the colours, which nobody looks at, and with as many steps of depth as a stage needs. */
function shadowMap(size: number): WebGLRenderTarget {
  const depthTexture = new DepthTexture(size, size, UnsignedShortType);
  depthTexture.compareFunction = LessEqualCompare;
  depthTexture.minFilter = depthTexture.magFilter = LinearFilter;
  return new WebGLRenderTarget(size, size, { depthTexture, format: RedFormat });
}
