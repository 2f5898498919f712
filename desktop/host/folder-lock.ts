// Keeps a second host off the same data folder: the two would overwrite each other's settings. A socket that is listened
// on goes with its process, however that ends, which no file does.

import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";

/** Rejects when another host has the folder. Answers how to give it back. */
export async function lockFolder(folder: string): Promise<() => void> {
  const address = addressFor(folder);
  const isTaken = await canConnect(address);
  if (isTaken) {
    throw new Error(
      `Another Tarvel is running with the settings in ${folder}. Close it, or choose another folder with --data.`,
    );
  }
  // What a killed host left behind.
  if (process.platform !== "win32") rmSync(address, { force: true });
  const server = createServer((socket) => socket.on("error", () => {}).end());
  await new Promise<void>((ready) => {
    // A machine without room for such a socket still has a race to show.
    server.once("error", () => ready());
    server.listen(address, ready);
  });
  server.unref();
  return () => server.close();
}

function addressFor(folder: string): string {
  const path = process.platform === "win32" ? resolve(folder).toLowerCase() : resolve(folder);
  const name = `tarvel-${createHash("sha256").update(path).digest("hex").slice(0, 16)}`;
  return process.platform === "win32" ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name);
}

function canConnect(address: string): Promise<boolean> {
  return new Promise((answer) => {
    const socket = connect(address);
    socket.once("connect", () => {
      socket.destroy();
      answer(true);
    });
    socket.once("error", () => answer(false));
  });
}
