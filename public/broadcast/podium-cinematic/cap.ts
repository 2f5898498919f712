// The cap of the first three, which is painted in the colours of each place.

import type { BufferGeometry, Mesh } from "three";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { loadPicture } from "../../js/scene/pictures";

export interface CapAssets {
  /** It fits the drivers' one head. */
  geometry: BufferGeometry;
  /** Weave and stitches in grey, to be laid over the colours. */
  detail: ImageBitmap;
}

export async function loadCapAssets(folder = "/broadcast/podium-cinematic/assets/"): Promise<CapAssets> {
  const [{ scene }, detail] = await Promise.all([
    new GLTFLoader().loadAsync(`${folder}cap.glb`),
    loadPicture(`${folder}cap-detail.webp`),
  ]);
  const meshes: Mesh[] = [];
  scene.traverse((object) => {
    if ((object as Mesh).isMesh) meshes.push(object as Mesh);
  });
  if (!meshes[0]) throw new Error(`The cap in ${folder} has no surface.`);
  return { geometry: meshes[0].geometry, detail };
}
