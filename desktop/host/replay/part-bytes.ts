// The packed bytes of the race, by far the most of what the host remembers: in memory until the race file has them, and
// read from there afterwards. Few of them are ever asked for again.

import { readSync } from "node:fs";
import type { FileHandle } from "node:fs/promises";

export type PartBytes = Uint8Array | FiledBytes;

export class FiledBytes {
  /** Its own handle never leads to another race, whatever has the file's name by now. Once closed, it leads nowhere. */
  readonly #file: FileHandle;
  readonly #at: number;
  readonly length: number;

  constructor(file: FileHandle, at: number, length: number) {
    this.#file = file;
    this.#at = at;
    this.length = length;
  }

  read(): Uint8Array {
    const bytes = new Uint8Array(this.length);
    const count = readSync(this.#file.fd, bytes, 0, this.length, this.#at);
    if (count < this.length)
      throw Object.assign(new Error("The race file has become shorter"), { code: "EIO" });
    return bytes;
  }
}

export function bytesOf(bytes: PartBytes): Uint8Array {
  return bytes instanceof FiledBytes ? bytes.read() : bytes;
}

/** Nothing where the disk has lost what it needs: a replay then shows less, and the live race goes on. */
export function unlessLost<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch (error) {
    // The disk has a code for whatever fails, and so has unpacking. A mistake of our own has none.
    if (typeof (error as NodeJS.ErrnoException).code === "string") return undefined;
    throw error;
  }
}
