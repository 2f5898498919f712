// Keeps a second host off the same data folder: the two would overwrite each other's settings. A socket that is listened
// on goes with its process, however that ends, which no file does. Whoever starts Tarvel once more knocks there.

import { rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { doorOf, GRANTED, type Wish } from "./running-host.mjs";

/**
 * Answers nothing while another host has the folder, and otherwise how to give it back. Whoever knocks says his version, and hears
 * `version`.
 */
export async function lockFolder(
  folder: string,
  version: string,
  grant: (wish: Wish, itsVersion: string) => Promise<void>,
): Promise<(() => void) | undefined> {
  const address = doorOf(folder);
  const server = createServer((socket) => {
    socket.on("error", () => {});
    // No wish is longer than one packet, and whoever only looks whether somebody is there says nothing.
    socket.once("data", (data) => {
      const [wish, itsVersion = ""] = data.toString().trim().split(" ");
      void grant(wish as Wish, itsVersion).then(() => socket.end(`${GRANTED} ${version}\n`));
    });
  });
  // Wine lets two programs listen at the same address.
  if (process.platform === "win32" && (await canConnect(address))) return undefined;
  if (!(await canListen(server, address))) {
    if (await canConnect(address)) return undefined;
    // What a killed host left behind.
    if (process.platform !== "win32") rmSync(address, { force: true });
    if (!(await canListen(server, address))) return undefined;
  }
  server.unref();
  return () => server.close();
}

/** False only for a taken address: a machine without room for such a socket still has a race to show. */
function canListen(server: Server, address: string): Promise<boolean> {
  return new Promise((answer) => {
    server.once("error", ({ code }: NodeJS.ErrnoException) => answer(code !== "EADDRINUSE"));
    server.listen(address, () => answer(true));
  });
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
