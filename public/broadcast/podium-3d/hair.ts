// The short haircut that every driver shares.

import { BufferGeometryLoader, SRGBColorSpace, type Texture, TextureLoader } from "three";

export interface HairAsset {
  geometry: ReturnType<BufferGeometryLoader["parse"]>;
  map: Texture;
  normalMap: Texture;
}

const FOLDER = "/broadcast/podium-3d/assets/";

export async function loadDriverHair(): Promise<HairAsset> {
  const textures = new TextureLoader();
  const [response, map, normalMap] = await Promise.all([
    fetch(`${FOLDER}male-hair.json`),
    textures.loadAsync(`${FOLDER}male-hair.webp`),
    textures.loadAsync(`${FOLDER}male-hair-normal.webp`),
  ]);
  if (!response.ok) throw new Error("Malha de cabelo indisponível");
  map.colorSpace = SRGBColorSpace;
  map.anisotropy = normalMap.anisotropy = 4;
  return { geometry: new BufferGeometryLoader().parse(await response.json()), map, normalMap };
}
