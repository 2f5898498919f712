// Reads and writes PNGs as the workshop makes them for cars: eight bits a channel, and the two quickest filters.

import { promisify } from "node:util";
import { crc32, deflateSync, inflate, type ZlibOptions } from "node:zlib";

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
const AS_IT_IS = 0;
const FROM_ABOVE = 2;
const COLOR_TYPES: Record<number, number> = { 1: 0, 2: 4, 3: 2, 4: 6 };

export async function readPng(file: Buffer): Promise<Pixels> {
  const parts: Buffer[] = [];
  let width = 0;
  let height = 0;
  let channels = 0;
  for (let at = SIGNATURE.length; at < file.length; ) {
    const length = file.readUInt32BE(at);
    const kind = file.toString("latin1", at + 4, at + 8);
    const body = file.subarray(at + 8, at + 8 + length);
    if (kind === "IHDR") {
      width = body.readUInt32BE(0);
      height = body.readUInt32BE(4);
      channels = CHANNELS[body[9]!] ?? 0;
    } else if (kind === "IDAT") parts.push(body);
    at += length + 12;
  }
  const size = (width * channels + 1) * height;
  if (!size) throw new Error("Not a PNG of this kind");
  // In one piece: by itself it would come in thousands.
  const rows = await unpack(Buffer.concat(parts), { chunkSize: size });
  if (rows.length !== size) throw new Error(`A PNG holds ${rows.length} bytes instead of ${size}`);
  return { width, height, channels, data: withoutFilters(rows, width * channels, height) };
}

export function writePng({ width, height, channels, data }: Pixels, level = 4): Buffer {
  const stride = width * channels;
  const rows = Buffer.alloc((stride + 1) * height);
  for (let y = 0; y < height; y++) {
    // What changes from the row above is small, and packs better and faster than the colours themselves.
    const to = y * (stride + 1) + 1;
    const from = y * stride;
    rows[to - 1] = y ? FROM_ABOVE : AS_IT_IS;
    for (let i = 0; i < stride; i++) rows[to + i] = data[from + i]! - (y ? data[from + i - stride]! : 0);
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, COLOR_TYPES[channels]!], 8);
  return Buffer.concat([
    SIGNATURE,
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(rows, { level, chunkSize: 2 ** 21 })),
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

/** A row holds its bytes as they are, or what changed from the row above. */
function withoutFilters(rows: Uint8Array, stride: number, height: number): Uint8Array {
  const data = new Uint8Array(stride * height);
  for (let y = 0; y < height; y++) {
    const from = y * (stride + 1) + 1;
    const to = y * stride;
    const filter = rows[from - 1];
    if (filter !== AS_IT_IS && filter !== FROM_ABOVE) throw new Error(`Unknown filter ${filter}`);
    data.set(rows.subarray(from, from + stride), to);
    if (filter === FROM_ABOVE && y) for (let i = to; i < to + stride; i++) data[i]! += data[i - stride]!;
  }
  return data;
}
