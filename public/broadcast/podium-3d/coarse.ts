// Whoever stands far from the lens is drawn with a quarter of his triangles. They join the same points, so that nothing else differs.

import { BufferAttribute, BufferGeometry } from "three";

/** For every head, and for every race suit. */
export type CoarseTriangles = Readonly<Record<"head" | "suit", BufferAttribute>>;

export async function loadCoarseTriangles(): Promise<CoarseTriangles> {
  const load = async (part: keyof CoarseTriangles) => {
    const response = await fetch(`/broadcast/podium-3d/assets/coarse-${part}.bin`);
    if (!response.ok) throw new Error(`The plainer ${part} could not be loaded (${response.status}).`);
    return new BufferAttribute(new Uint16Array(await response.arrayBuffer()), 1);
  };
  const [head, suit] = await Promise.all([load("head"), load("suit")]);
  return { head, suit };
}

/** The points themselves are shared, and lie only once on the graphics card. */
export function coarser(fine: BufferGeometry, triangles: BufferAttribute): BufferGeometry {
  const coarse = new BufferGeometry().setIndex(triangles);
  for (const [name, attribute] of Object.entries(fine.attributes)) coarse.setAttribute(name, attribute);
  coarse.boundingSphere = fine.boundingSphere;
  return coarse;
}
