// A set of hundreds of boxes and rods is drawn as one mesh for each material.

import { type BufferGeometry, InstancedMesh, Material, Mesh, type Object3D } from "three";
import { mergeGeometries } from "three/addons/utils/BufferGeometryUtils.js";
import { mesh } from "./materials";

/** Only direct children. Those with `keepSeparate` in their user data stay as they are, and so does what can be seen through. */
export function mergeStatic(root: Object3D): void {
  const pieces = new Map<Material, BufferGeometry[]>();
  for (const child of [...root.children]) {
    if (!(child instanceof Mesh) || child instanceof InstancedMesh || child.userData["keepSeparate"])
      continue;
    const material: unknown = child.material;
    if (!(material instanceof Material) || material.transparent) continue;
    child.updateMatrix();
    const own: BufferGeometry = child.geometry;
    const placed = own.index ? own.toNonIndexed() : own.clone();
    placed.applyMatrix4(child.matrix);
    pieces.set(material, [...(pieces.get(material) ?? []), placed]);
    root.remove(child);
    own.dispose();
  }
  for (const [material, parts] of pieces) {
    mesh(root, mergeGeometries(parts), material).castShadow = true;
    for (const part of parts) part.dispose();
  }
}
