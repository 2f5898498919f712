// Surfaces are cut open wherever their texture is. Here both sides of a cut count as one, or a changed surface would tear there, and
// light would show the cut.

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

const smoothed = new WeakSet<BufferGeometry>();

/**
 * Evens out a surface and the light on it, once: figures share their shapes. Each step that shrinks it is followed by one that swells it
 * again. Without `iterations` only the light changes.
 */
export function smoothGeometry(
  geometry: BufferGeometry,
  { iterations = 8, lambda = 0.5, mu = -0.53 } = {},
): boolean {
  if (smoothed.has(geometry)) return false;
  smoothed.add(geometry);
  const graph = weldedGraph(geometry);
  if (iterations > 0) {
    const position = geometry.getAttribute("position");
    const places = gather(position, graph);
    for (let i = 0; i < iterations; i++) {
      umbrella(places, graph, lambda);
      umbrella(places, graph, mu);
    }
    scatter(position, graph, places);
  }
  weldNormals(geometry, graph);
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  return true;
}

/** Vertices within a hundredth of a millimetre share a place. */
export function weldedGraph(geometry: BufferGeometry): WeldedGraph {
  const position = geometry.getAttribute("position");
  const places = new Map<string, number>();
  const round = (value: number) => Math.round(value * 1e5);
  const id = Int32Array.from({ length: position.count }, (_, i) => {
    const key = `${round(position.getX(i))},${round(position.getY(i))},${round(position.getZ(i))}`;
    const known = places.get(key) ?? places.size;
    places.set(key, known);
    return known;
  });
  const neighbours = Array.from({ length: places.size }, () => new Set<number>());
  const corners = geometry.index?.array ?? id.map((_, i) => i);
  for (let i = 0; i < corners.length; i++) {
    const a = id[corners[i]!]!;
    const b = id[corners[i % 3 === 2 ? i - 2 : i + 1]!]!;
    if (a === b) continue;
    neighbours[a]!.add(b);
    neighbours[b]!.add(a);
  }
  return { id, n: places.size, lists: neighbours.map((set) => Int32Array.from(set)) };
}

/** Three values for each place. */
export function gather(attribute: Attribute, { id, n }: WeldedGraph): Float32Array {
  const values = new Float32Array(3 * n);
  for (let i = id.length - 1; i >= 0; i--) {
    values.set([attribute.getX(i), attribute.getY(i), attribute.getZ(i)], 3 * id[i]!);
  }
  return values;
}

export function scatter(attribute: Attribute, { id }: WeldedGraph, values: Float32Array): void {
  for (const [i, place] of id.entries()) {
    attribute.setXYZ(i, values[3 * place]!, values[3 * place + 1]!, values[3 * place + 2]!);
  }
  attribute.needsUpdate = true;
}

/** Moves each place towards the middle of its neighbours. Runs five million times for a suit: plain loops, and nothing made anew. */
export function umbrella(
  values: Float32Array,
  { lists }: WeldedGraph,
  strength: number,
  weights?: Float32Array,
): void {
  const before = values.slice();
  for (let i = 0; i < lists.length; i++) {
    const neighbours = lists[i]!;
    const step = strength * (weights ? weights[i]! : 1);
    if (step === 0 || neighbours.length === 0) continue;
    let x = 0;
    let y = 0;
    let z = 0;
    for (let n = 0; n < neighbours.length; n++) {
      const at = 3 * neighbours[n]!;
      x += before[at]!;
      y += before[at + 1]!;
      z += before[at + 2]!;
    }
    const at = 3 * i;
    values[at]! += step * (x / neighbours.length - before[at]!);
    values[at + 1]! += step * (y / neighbours.length - before[at + 1]!);
    values[at + 2]! += step * (z / neighbours.length - before[at + 2]!);
  }
}

/** Light runs across the cuts without a seam. */
export function weldNormals(geometry: BufferGeometry, welded: WeldedGraph): void {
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
