// Reads and writes PNGs as the workshop makes them for cars: eight bits a channel, in one piece,
// and only with the two quickest filters.

import { promisify } from "node:util";
import { constants, crc32, deflateSync, inflate, type ZlibOptions } from "node:zlib";

export interface Pixels {
  width: number;
  height: number;
  /** Bytes a pixel: 1 grey, 2 with opacity, 3 red, green and blue, 4 with opacity. */
  channels: number;
  data: Uint8Array;
}

/** Beside this thread, so that several pictures are unpacked at once. */
const unpack = promisify<Buffer, ZlibOptions, Buffer>(inflate);
const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const CHANNELS: Record<number, number> = { 0: 1, 4: 2, 2: 3, 6: 4 };
const HEADER_BYTES = 13;
const AS_IT_IS = 0;
const FROM_ABOVE = 2;
const COLOR_TYPES: Record<number, number> = { 1: 0, 2: 4, 3: 2, 4: 6 };

export async function readPng(file: Buffer): Promise<Pixels> {
  const [header, body] = ["IHDR", "IDAT"].map((kind) => {
    const at = file.indexOf(kind, 0, "latin1");
    return at < 4 ? Buffer.alloc(HEADER_BYTES) : file.subarray(at + 4, at + 4 + file.readUInt32BE(at - 4));
  }) as [Buffer, Buffer];
  const width = header.readUInt32BE(0);
  const height = header.readUInt32BE(4);
  const channels = CHANNELS[header[9]!] ?? 0;
  const size = (width * channels + 1) * height;
  if (!size) throw new Error("Not a PNG of this kind");
  // In one piece: by itself it would come in thousands.
  const rows = await unpack(body, { chunkSize: size });
  if (rows.length !== size) throw new Error(`A PNG holds ${rows.length} bytes instead of ${size}`);
  return { width, height, channels, data: withoutFilters(rows, width * channels, height) };
}

/** Takes half the time of the usual packing, for a seventh more bytes that never leave this machine. */
const QUICKLY: ZlibOptions = { strategy: constants.Z_RLE };

export function writePng({ width, height, channels, data }: Pixels, packing = QUICKLY): Buffer {
  const stride = width * channels;
  const rows = Buffer.allocUnsafe((stride + 1) * height);
  rows[0] = AS_IT_IS;
  rows.set(data.subarray(0, stride), 1);
  // What changes from the row above is small, and packs better and faster than the colours themselves.
  for (let y = 1; y < height; y++) takeRowAbove(data, y * stride, stride, rows, y * (stride + 1));
  const header = Buffer.alloc(HEADER_BYTES);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, COLOR_TYPES[channels]!], 8);
  return Buffer.concat([
    SIGNATURE,
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(rows, { ...packing, chunkSize: 2 ** 21 })),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function chunk(kind: string, body: Buffer): Buffer {
  const whole = Buffer.alloc(body.length + 12);
  whole.writeUInt32BE(body.length, 0);
  whole.write(kind, 4, "latin1");
  whole.set(body, 8);
  whole.writeUInt32BE(crc32(whole.subarray(4, body.length + 8)), body.length + 8);
  return whole;
}

function takeRowAbove(data: Uint8Array, from: number, stride: number, rows: Uint8Array, to: number): void {
  rows[to] = FROM_ABOVE;
  for (let i = 0; i < stride; i++) rows[to + 1 + i] = data[from + i]! - data[from + i - stride]!;
}

/** A row holds its bytes as they are, or what changed from the row above. Works in place: new memory takes time. */
function withoutFilters(rows: Uint8Array, stride: number, height: number): Uint8Array {
  for (let y = 0; y < height; y++) {
    const from = y * (stride + 1) + 1;
    const filter = rows[from - 1];
    if (filter !== AS_IT_IS && filter !== FROM_ABOVE) throw new Error(`Unknown filter ${filter}`);
    rows.copyWithin(y * stride, from, from + stride);
    if (filter === FROM_ABOVE && y) addRowAbove(rows, y * stride, stride);
  }
  return rows.subarray(0, stride * height);
}

// A function of its own, like `takeRowAbove`: an engine makes a short one fast long before it does so with a long loop.
function addRowAbove(data: Uint8Array, row: number, stride: number): void {
  for (let i = row; i < row + stride; i++) data[i]! += data[i - stride]!;
}
