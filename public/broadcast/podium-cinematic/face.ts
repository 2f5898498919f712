// The head as a close-up needs it.

import { Mesh, type MeshPhysicalMaterial, type Object3D } from "three";
import { SKIN } from "../podium-3d/part-names";
import { weldNormals, weldPlaces } from "./weld";

const smoothed = new WeakSet<object>();

/** Light runs over the face without a seam. Heads of the same shape share it, so it is done once. */
export function restyleFace(head: Object3D): void {
  head.traverse((part) => {
    if (!(part instanceof Mesh) || (part.material as MeshPhysicalMaterial).name !== SKIN) return;
    if (smoothed.has(part.geometry)) return;
    smoothed.add(part.geometry);
    weldNormals(part.geometry, weldPlaces(part.geometry.getAttribute("position")));
  });
}
