// Hair: the short cut that every driver shares, and the locks that an official has of his own.

import { type BufferGeometry, Color, DoubleSide, Mesh, MeshStandardMaterial, type Texture } from "three";
import { loadColours, loadTexture } from "../../js/scene/pictures";
import { changeShader } from "../../js/scene/shaders";
import type { OwnHead } from "./own-heads";
import { loadShapes } from "./shapes";
import { STRAND_NOISE } from "./strands";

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

/** An official's hair in its own colour. */
export function wornLocks({ geometry, map }: NonNullable<OwnHead["locks"]>, color: string): Mesh {
  const strands = new MeshStandardMaterial({
    map,
    color: new Color(color).multiplyScalar(1.5),
    roughness: 0.62,
    side: DoubleSide,
    alphaTest: 0.35,
  });
  changeShader(strands, "strands", {
    vertex: {
      common: "#include <common>\nvarying vec3 onHead;",
      begin_vertex: "#include <begin_vertex>\nonHead = position;",
    },
    fragment: {
      common: `#include <common>
varying vec3 onHead;${STRAND_NOISE}`,
      // Thin locks that hang down all around. Seen from behind, smooth hair is a helmet.
      color_fragment: `#include <color_fragment>
float around = atan(onHead.x, onHead.z - 0.05) + 0.12 * sin(onHead.y * 21.0 + onHead.x * 30.0);
float locks = 0.6 * strandNoise(vec2(around * 17.0, onHead.y * 8.0)) + 0.4 * strandNoise(vec2(around * 60.0, onHead.y * 14.0));
diffuseColor.rgb *= 0.35 + 1.3 * locks;`,
    },
  });
  const hair = new Mesh(geometry, strands);
  hair.castShadow = hair.receiveShadow = true;
  return hair;
}
