// The short haircut that every driver shares.

import { BufferGeometryLoader, type Texture } from "three";
import { loadColours, loadTexture } from "../../js/scene/pictures";

export interface HairAsset {
  geometry: ReturnType<BufferGeometryLoader["parse"]>;
  map: Texture;
  normalMap: Texture;
}

const FOLDER = "/broadcast/podium-3d/assets/";

export async function loadDriverHair(): Promise<HairAsset> {
  // In the film only officials wear it, and no shot comes close to them.
  const [response, map, normalMap] = await Promise.all([
    fetch(`${FOLDER}male-hair.json`),
    loadColours(`${FOLDER}male-hair.webp`, { size: 768 }),
    loadTexture(`${FOLDER}male-hair-normal.webp`, { size: 512 }),
  ]);
  if (!response.ok) throw new Error("Malha de cabelo indisponível");
  normalMap.anisotropy = 4;
  return { geometry: new BufferGeometryLoader().parse(await response.json()), map, normalMap };
}
