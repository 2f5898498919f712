// Reads the shapes that `workshop/people/files.py` writes: a JSON text, and behind it the long lists of numbers that it names.
// As digits they would be six times as long, and every viewer's browser would read them for a second.

import { type BufferGeometry, BufferGeometryLoader } from "three";

export async function loadShapes<Shapes>(address: string): Promise<Shapes> {
  return readShapes(await loadBytes(address));
}

/** Files that hold one list of whole numbers, and nothing else. */
export async function loadBytes(address: string): Promise<ArrayBuffer> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address} could not be loaded (${response.status}).`);
  return response.arrayBuffer();
}

/** What the text says, with real geometries in it. */
export function readShapes<Shapes>(file: ArrayBuffer): Shapes {
  const textLength = new DataView(file).getUint32(0, true);
  const text = new TextDecoder().decode(new Uint8Array(file, 4, textLength));
  const loader = new BufferGeometryLoader();
  return JSON.parse(text, (_key, value) => {
    if (value?.numbers) return readList(file, 4 + textLength, value);
    return value?.type === "BufferGeometry" ? withNormals(loader.parse(value)) : value;
  });
}

/** Suits come without: a third of their weight, and the film's are cut anew anyway. */
function withNormals(shape: BufferGeometry): BufferGeometry {
  if (!shape.hasAttribute("normal")) shape.computeVertexNormals();
  return shape;
}

const NUMBERS = { Int8Array, Int16Array, Uint16Array };

interface ListPlace {
  numbers: keyof typeof NUMBERS;
  start: number;
  length: number;
  /** How many of them make one: 0.2096 is written as 2096 of 10,000. */
  steps: number;
}

function readList(
  file: ArrayBuffer,
  listsAt: number,
  { numbers, start, length, steps }: ListPlace,
): ArrayLike<number> {
  const List = NUMBERS[numbers];
  const from = listsAt + start;
  // Copied, since numbers of two bytes can't be read where they happen to begin at an odd one.
  const whole = new List(file.slice(from, from + length * List.BYTES_PER_ELEMENT));
  return steps === 1 ? whole : new Float32Array(whole).map((value) => value / steps);
}
