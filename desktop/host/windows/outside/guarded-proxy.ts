// The only way out for outside pages. Every connection of theirs passes here, whatever asked for it: the page, a frame,
// a redirect, a worker or a socket.

import { createServer, type IncomingMessage, request, type ServerResponse } from "node:http";
import { type AddressInfo, connect, isIP, type Socket } from "node:net";
import type { Duplex } from "node:stream";
import { LOOPBACK } from "../../server/server";
import { isPublicAddress, publicLookup } from "./public-address";

const CONNECT_MS = 15_000;

export interface GuardedProxy {
  port: number;
  stop(): void;
}

/** Names hosts with their ports that are let through although they are at home, and where each is to be found. */
export type Door = ReadonlyMap<string, string>;

export function doorOf(url: URL): string {
  return `${url.hostname}:${portOf(url)}`;
}

/** Browsers leave the usual one out. */
export function portOf({ protocol, port }: URL): number {
  return Number(port || (protocol === "https:" ? 443 : 80));
}

export async function startGuardedProxy(door: Door): Promise<GuardedProxy> {
  const server = createServer(forward);
  const open = new Set<Duplex>();

  /** Where to connect to, or nothing for an address that is closed. */
  function destination(host: string, port: number) {
    const name = host.replace(/^\[|\]$/g, "");
    const behindDoor = door.get(`${host}:${port}`);
    if (behindDoor !== undefined) return { host: behindDoor, port };
    if (isIP(name) && !isPublicAddress(name)) return undefined;
    return { host: name, port, lookup: publicLookup };
  }

  function forward(incoming: IncomingMessage, response: ServerResponse): void {
    const url = URL.canParse(incoming.url ?? "") ? new URL(incoming.url!) : undefined;
    const place = url?.protocol === "http:" ? destination(url.hostname, portOf(url)) : undefined;
    // Without an answer the page sees a failed connection, not a page of ours.
    if (!url || !place) return void response.destroy();
    const { "proxy-connection": _, ...headers } = incoming.headers;
    const outgoing = request(
      { ...place, method: incoming.method, path: url.pathname + url.search, headers, agent: false },
      (answer) => {
        response.writeHead(answer.statusCode ?? 502, answer.statusMessage, answer.headers);
        answer.pipe(response);
        answer.on("error", () => response.destroy());
      },
    );
    outgoing.on("error", () => response.destroy());
    response.on("close", () => outgoing.destroy());
    incoming.pipe(outgoing);
  }

  server.on("connect", (incoming: IncomingMessage, client: Duplex, head: Buffer) => {
    client.on("error", () => {});
    const [, host, port] = /^(.+):(\d+)$/.exec(incoming.url ?? "") ?? [];
    const place = host ? destination(host, Number(port)) : undefined;
    if (!place) return void client.destroy();
    const remote: Socket = connect(place, () => {
      remote.setTimeout(0);
      client.write("HTTP/1.1 200 Connection Established\r\n\r\n");
      remote.write(head);
      remote.pipe(client);
      client.pipe(remote);
    });
    remote.setTimeout(CONNECT_MS, () => remote.destroy());
    remote.on("error", () => client.destroy());
    remote.on("close", () => client.destroy());
    client.on("close", () => remote.destroy());
  });
  server.on("connection", (socket) => {
    open.add(socket);
    socket.on("close", () => open.delete(socket));
  });

  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(0, LOOPBACK, resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    stop() {
      server.close();
      for (const socket of open) socket.destroy();
    },
  };
}
