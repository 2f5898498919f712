// The short cut that everybody has.

import type { BufferGeometry, Texture } from "three";
import { loadColours, loadTexture } from "../../js/scene/pictures";
import { loadShapes } from "./shapes";

export interface HairAsset {
  geometry: BufferGeometry;
  map: Texture;
  normalMap: Texture;
}

const FOLDER = "/broadcast/podium-3d/assets/";

export async function loadDriverHair(): Promise<HairAsset> {
  // In the film only officials wear it, and no shot comes close to them.
  const [geometry, map, normalMap] = await Promise.all([
    loadShapes<BufferGeometry>(`${FOLDER}male-hair.bin`).catch((cause) => {
      throw new Error("Malha de cabelo indisponível", { cause });
    }),
    loadColours(`${FOLDER}male-hair.webp`, { size: 768 }),
    loadTexture(`${FOLDER}male-hair-normal.webp`, { size: 512 }),
  ]);
  normalMap.anisotropy = 4;
  return { geometry, map, normalMap };
}
