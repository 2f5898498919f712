// What a film holds of the graphics card: only the part that shows and the one after it. The simulator beside it needs the rest.

import type { Camera, Object3D, Texture, WebGLRenderer, WebGLRenderTarget } from "three";
import { texturesIn } from "./release";
import { breathe } from "./slices";

/** Part of a film that can wait without its pictures. Whatever is drawn without having been fetched before comes by itself, but late. */
export interface Holding {
  textures: readonly Texture[];
  /** Gives them back, and everything else that it draws into. */
  rest(): void;
}

export function holdingOf(
  scenes: readonly Object3D[],
  targets: readonly WebGLRenderTarget[] = [],
  alsoRests?: () => void,
): Holding {
  const textures = [...new Set(scenes.flatMap(texturesIn))];
  return {
    textures,
    rest() {
      for (const each of [...textures, ...targets]) each.dispose();
      alsoRests?.();
    },
  };
}

/** While the film runs, each texture has so much time to itself. */
const ON_AIR_PAUSE_MS = 50;

export function createCardMemory(renderer: WebGLRenderer) {
  let held: readonly Holding[] = [];
  let revision = 0;

  return {
    /**
     * Everything else is given back at once. While the film runs, the largest picture comes first: a part begins out of flat light or
     * darkness, where nobody sees that a frame is missing.
     */
    async hold(next: readonly Holding[], isOnAir = false): Promise<void> {
      const own = ++revision;
      for (const each of held) if (!next.includes(each)) each.rest();
      const textures = next.filter((each) => !held.includes(each)).flatMap((each) => each.textures);
      held = next;
      textures.sort((one, other) => texelsOf(other) - texelsOf(one));
      for (const texture of textures) {
        renderer.initTexture(texture);
        if (isOnAir) await new Promise((resolve) => setTimeout(resolve, ON_AIR_PAUSE_MS));
        else await breathe();
        if (own !== revision) return;
      }
    },
  };
}

function texelsOf({ image }: Texture): number {
  const { width = 0, height = 0 } = image as { width?: number; height?: number };
  return width * height;
}

export type CardMemory = ReturnType<typeof createCardMemory>;

/** The driver answers for each program when it is first used. Asked for all of them in one picture, it would take seconds. */
export async function buildShaders(renderer: WebGLRenderer, scene: Object3D, camera: Camera): Promise<void> {
  await renderer.compileAsync(scene, camera);
  for (const program of renderer.info.programs ?? []) {
    await breathe();
    program.getUniforms();
  }
}
