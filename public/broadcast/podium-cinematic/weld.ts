// Surfaces are cut open wherever their texture is. Here both sides of a cut count as one, or a changed surface would tear there.

import type { BufferAttribute, BufferGeometry, InterleavedBufferAttribute } from "three";

type Attribute = BufferAttribute | InterleavedBufferAttribute;

export interface WeldedGraph {
  /** For each vertex the number of its place. */
  id: Int32Array;
  /** Places. */
  n: number;
  /** Neighbours of each place. */
  lists: Int32Array[];
}

export function weldedGraph(geometry: BufferGeometry): WeldedGraph {
  const { id, n } = weldPlaces(geometry.getAttribute("position"));
  const neighbours = Array.from({ length: n }, () => new Set<number>());
  const corners = geometry.index?.array ?? id.map((_, i) => i);
  for (let i = 0; i < corners.length; i++) {
    const a = id[corners[i]!]!;
    const b = id[corners[i % 3 === 2 ? i - 2 : i + 1]!]!;
    if (a === b) continue;
    neighbours[a]!.add(b);
    neighbours[b]!.add(a);
  }
  return { id, n, lists: neighbours.map((set) => Int32Array.from(set)) };
}

/** Vertices within a hundredth of a millimetre share a place. */
export function weldPlaces(position: Attribute): Pick<WeldedGraph, "id" | "n"> {
  const places = new Map<string, number>();
  const round = (value: number) => Math.round(value * 1e5);
  const id = Int32Array.from({ length: position.count }, (_, i) => {
    const key = `${round(position.getX(i))},${round(position.getY(i))},${round(position.getZ(i))}`;
    const known = places.get(key) ?? places.size;
    places.set(key, known);
    return known;
  });
  return { id, n: places.size };
}

/** Three values for each place. */
export function gather(attribute: Attribute, { id, n }: Pick<WeldedGraph, "id" | "n">): Float32Array {
  const values = new Float32Array(3 * n);
  for (let i = id.length - 1; i >= 0; i--) {
    values.set([attribute.getX(i), attribute.getY(i), attribute.getZ(i)], 3 * id[i]!);
  }
  return values;
}

export function scatter(attribute: Attribute, { id }: Pick<WeldedGraph, "id">, values: Float32Array): void {
  for (const [i, place] of id.entries()) {
    attribute.setXYZ(i, values[3 * place]!, values[3 * place + 1]!, values[3 * place + 2]!);
  }
  attribute.needsUpdate = true;
}

/** Light runs across the cuts without a seam. */
export function weldNormals(geometry: BufferGeometry, welded: Pick<WeldedGraph, "id" | "n">): void {
  geometry.computeVertexNormals();
  const normal = geometry.getAttribute("normal");
  const sums = new Float32Array(3 * welded.n);
  for (const [i, place] of welded.id.entries()) {
    sums[3 * place]! += normal.getX(i);
    sums[3 * place + 1]! += normal.getY(i);
    sums[3 * place + 2]! += normal.getZ(i);
  }
  scatter(normal, welded, sums);
  geometry.normalizeNormals();
}
