// Reads the files of people that `workshop/people/files.py` writes: a few measures, and shapes as three.js stores them.

import { BufferGeometryLoader } from "three";

export async function loadShapes<Shapes>(address: string): Promise<Shapes> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address} could not be loaded (${response.status}).`);
  return readShapes(await response.json());
}

/** The same file with real geometries in it. */
export function readShapes<Shapes>(file: object): Shapes {
  const loader = new BufferGeometryLoader();
  const parts = Object.entries(file).map(([name, part]): [string, unknown] => [
    name,
    part.type === "BufferGeometry" ? loader.parse(part) : part,
  ]);
  return Object.fromEntries(parts) as Shapes;
}
