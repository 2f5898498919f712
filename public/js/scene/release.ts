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

/** Pictures that were loaded or painted. What the card has drawn itself is no part of them. */
export function texturesIn(root: Object3D): Texture[] {
  const found: Texture[] = [];
  root.traverse((object) => {
    for (const material of [(object as Partial<Mesh>).material ?? []].flat())
      found.push(...texturesOf(material));
  });
  return found.filter((texture) => texture.image && !texture.isRenderTargetTexture);
}

function texturesOf(material: Material): Texture[] {
  const own = "uniforms" in material ? (material.uniforms as Record<string, object>) : {};
  const uniforms = Object.values({ ...own, ...(material.userData["uniforms"] as Record<string, object>) });
  const values = [
    ...Object.values(material),
    ...uniforms.map((uniform) => (uniform as { value: unknown }).value),
  ];
  return values.flat().filter((value) => value instanceof Texture);
}
