// The short cut that everybody has.

import { type BufferGeometry, BufferGeometryLoader, type Texture } from "three";
import { loadColours, loadTexture } from "../../js/scene/pictures";

export interface HairAsset {
  geometry: BufferGeometry;
  map: Texture;
  normalMap: Texture;
}

const FOLDER = "/broadcast/podium-3d/assets/";

export async function loadDriverHair(): Promise<HairAsset> {
  const [file, map, normalMap] = await Promise.all([
    fetch(`${FOLDER}male-hair.json`),
    loadColours(`${FOLDER}male-hair.webp`),
    loadTexture(`${FOLDER}male-hair-normal.webp`),
  ]);
  if (!file.ok) throw new Error("Malha de cabelo indisponível");
  normalMap.anisotropy = 4;
  const geometry = new BufferGeometryLoader().parse(await file.json()) as BufferGeometry;
  return { geometry, map, normalMap };
}
