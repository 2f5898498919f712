// How things are put into the scene around the tyres: one by one, or many alike at once.

import { type BufferGeometry, InstancedMesh, type Material, Mesh, Object3D } from "three";

export function mesh(
  parent: Object3D,
  geometry: BufferGeometry,
  material: Material,
  x = 0,
  y = 0,
  z = 0,
): Mesh {
  const made = new Mesh(geometry, material);
  made.position.set(x, y, z);
  parent.add(made);
  return made;
}

/** `place` puts each copy where it belongs. What is out of sight is left out as a whole, so far-flung things come in batches. */
export function instances(
  parent: Object3D,
  geometry: BufferGeometry,
  material: Material,
  count: number,
  place: (copy: Object3D, i: number) => void,
  throwsShadow = false,
): InstancedMesh {
  const made = new InstancedMesh(geometry, material, count);
  const copy = new Object3D();
  for (let i = 0; i < count; i++) {
    place(copy, i);
    copy.updateMatrix();
    made.setMatrixAt(i, copy.matrix);
  }
  made.castShadow = throwsShadow;
  made.computeBoundingSphere();
  parent.add(made);
  return made;
}
