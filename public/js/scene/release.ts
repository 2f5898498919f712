// Gives back what a scene has taken of the graphics card. The browser's memory is cleaned up by itself, the card's is not.
import { InstancedMesh, type Material, type Mesh, type Object3D, Texture } from "three";

/** Everything below `root`, each geometry, material and texture once. Whoever made the renderer keeps it. */
export function releaseScene(root: Object3D): void {
  const owned = new Set<{ dispose(): void }>();
  root.traverse((object) => {
    const { geometry, material } = object as Partial<Mesh>;
    if (object instanceof InstancedMesh) owned.add(object);
    if (geometry) owned.add(geometry);
    for (const each of [material ?? []].flat()) {
      owned.add(each);
      for (const texture of texturesOf(each)) owned.add(texture);
    }
  });
  for (const each of owned) each.dispose();
}

function texturesOf(material: Material): Texture[] {
  const uniforms = "uniforms" in material ? Object.values(material.uniforms as Record<string, object>) : [];
  const values = [
    ...Object.values(material),
    ...uniforms.map((uniform) => (uniform as { value: unknown }).value),
  ];
  return values.flat().filter((value) => value instanceof Texture);
}
