// Pictures printed on cloth and skin.

import { BufferGeometry, type Euler, Float32BufferAttribute, Matrix4, Mesh, type Vector3 } from "three";
import { DecalGeometry } from "three/addons/geometries/DecalGeometry.js";

/**
 * The part of a surface inside a box, with texture coordinates across the box's width and height. In the world's coordinates, whatever
 * the surface's own place is.
 */
export function project(surface: Mesh, position: Vector3, orientation: Euler, size: Vector3): BufferGeometry {
  surface.updateWorldMatrix(true, false);
  const near = trianglesNear(surface, position, orientation, size);
  const print = new DecalGeometry(near, position, orientation, size);
  near.geometry.dispose();
  return print;
}

// The library makes objects of every corner before it cuts. With a suit's 73,000 triangles that takes half a second.
function trianglesNear(surface: Mesh, position: Vector3, orientation: Euler, size: Vector3): Mesh {
  const { index, attributes } = surface.geometry;
  const places = attributes["position"]!;
  const normals = attributes["normal"]!;
  const intoBox = new Matrix4()
    .makeRotationFromEuler(orientation)
    .setPosition(position)
    .invert()
    .multiply(surface.matrixWorld).elements;
  const half = [size.x / 2, size.y / 2, size.z / 2];
  // Two bits for each axis: beyond its one side, beyond its other.
  const outside = new Uint8Array(places.count);
  for (let i = 0; i < places.count; i++) {
    const [x, y, z] = [places.getX(i), places.getY(i), places.getZ(i)];
    for (let axis = 0; axis < 3; axis++) {
      const at = intoBox[axis]! * x + intoBox[axis + 4]! * y + intoBox[axis + 8]! * z + intoBox[axis + 12]!;
      if (at > half[axis]!) outside[i]! |= 1 << (2 * axis);
      else if (at < -half[axis]!) outside[i]! |= 2 << (2 * axis);
    }
  }
  const kept: number[] = [];
  const corners = index?.count ?? places.count;
  const corner = (i: number) => (index ? index.getX(i) : i);
  for (let i = 0; i < corners; i += 3) {
    const [a, b, c] = [corner(i), corner(i + 1), corner(i + 2)];
    if (!(outside[a]! & outside[b]! & outside[c]!)) kept.push(a, b, c);
  }
  const near = new BufferGeometry();
  for (const [name, from] of [
    ["position", places],
    ["normal", normals],
  ] as const) {
    const values = kept.flatMap((i) => [from.getX(i), from.getY(i), from.getZ(i)]);
    near.setAttribute(name, new Float32BufferAttribute(values, 3));
  }
  const cut = new Mesh(near, surface.material);
  cut.matrixWorld.copy(surface.matrixWorld);
  return cut;
}
