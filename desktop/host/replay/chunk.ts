// Some seconds of rows, packed. Most columns stand still and the others move evenly, so what is stored is each column's
// steps from row to row, all low bytes first: nearly everything is zeros.

import { deflateRawSync, inflateRawSync } from "node:zlib";
import { type PartBytes, unpacked } from "./part-bytes";

export interface Rows {
  /** The session time of each row, rising. */
  times: number[];
  rows: Int32Array[];
  texts: string[];
}

export interface Chunk {
  readonly times: readonly number[];
  readonly packed: PartBytes;
  readonly packedTexts: PartBytes;
  /** Rows were left out to save memory. */
  readonly isThinned: boolean;
}

/** Used again and again: large buffers that are soon left behind leave holes in the memory of a long race. */
let scratch = new Uint8Array(0);

export function packRows({ times, rows, texts }: Rows, isThinned = false): Chunk {
  const width = rows[0]?.length ?? 0;
  const size = width * rows.length * 4;
  if (scratch.length < size) scratch = new Uint8Array(size);
  const bytes = scratch.subarray(0, size);
  const planes = planesOf(bytes);
  let cell = 0;
  for (let column = 0; column < width; column++) {
    let before = 0;
    for (const row of rows) {
      const value = row[column] as number;
      const step = (value - before) | 0;
      before = value;
      // A small step back would be all ones in its high bytes; folded, it is as small a number as a step ahead.
      const folded = (step << 1) ^ (step >> 31);
      planes[0][cell] = folded;
      planes[1][cell] = folded >>> 8;
      planes[2][cell] = folded >>> 16;
      planes[3][cell] = folded >>> 24;
      cell++;
    }
  }
  return { times, packed: pack(bytes), packedTexts: pack(JSON.stringify(texts)), isThinned };
}

export function unpackRows(chunk: Chunk): Rows {
  const texts = unpacked(chunk.packedTexts, (packed) => JSON.parse(inflateRawSync(packed).toString()));
  return { times: [...chunk.times], rows: unpackColumns(chunk), texts };
}

/** Of each row the first so many, without the texts: together they take most of the time. */
export function unpackColumns({ times, packed }: Chunk, count = Number.POSITIVE_INFINITY): Int32Array[] {
  const [lowest, low, high, highest] = planesOf(unpacked(packed, (bytes) => inflateRawSync(bytes)));
  const width = Math.min(count, lowest.length / times.length);
  const rows = times.map(() => new Int32Array(width));
  let cell = 0;
  for (let column = 0; column < width; column++) {
    let value = 0;
    for (const row of rows) {
      const folded =
        (lowest[cell] as number) |
        ((low[cell] as number) << 8) |
        ((high[cell] as number) << 16) |
        ((highest[cell] as number) << 24);
      value = (value + ((folded >>> 1) ^ -(folded & 1))) | 0;
      row[column] = value;
      cell++;
    }
  }
  return rows;
}

function pack(content: Uint8Array<ArrayBuffer> | string): Uint8Array {
  // A short result comes as part of a much larger buffer, which would stay in memory with it.
  return new Uint8Array(deflateRawSync(content));
}

/** The four quarters of a buffer: one for each byte of the numbers in it. */
function planesOf(bytes: Uint8Array): [Uint8Array, Uint8Array, Uint8Array, Uint8Array] {
  const size = bytes.length / 4;
  const plane = (place: number) => bytes.subarray(place * size, (place + 1) * size);
  return [plane(0), plane(1), plane(2), plane(3)];
}

export function bytesIn({ packed, packedTexts }: Chunk): PartBytes[] {
  return [packed, packedTexts];
}

export function sizeOf({ times, packed, packedTexts }: Chunk): number {
  return packed.length + packedTexts.length + times.length * 8;
}
