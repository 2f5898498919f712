// Speaks to a browser over two pipes, so that no other program on this PC can.

import type { Readable, Writable } from "node:stream";

type Fields = Record<string, unknown>;
// What comes back depends on the method; each caller names the few fields that it reads.
// biome-ignore lint/suspicious/noExplicitAny: the protocol has hundreds of such records
export type DevToolsResult = any;

export interface DevTools {
  /** To the browser itself, or to the page of that session. */
  send(method: string, parameters?: Fields, sessionId?: string): Promise<DevToolsResult>;
  /** Events of that session, or of the browser itself. */
  listen(sessionId: string | undefined, listener: (method: string, parameters: DevToolsResult) => void): void;
  forget(sessionId: string): void;
}

const END = 0;

export function createDevTools(toBrowser: Writable, fromBrowser: Readable): DevTools {
  const waiting = new Map<number, { resolve(result: DevToolsResult): void; reject(error: Error): void }>();
  const listeners = new Map<string | undefined, (method: string, parameters: DevToolsResult) => void>();
  let lastId = 0;
  let parts: Buffer[] = [];

  function receive(text: string): void {
    const { id, result, error, method, params, sessionId } = JSON.parse(text);
    if (id === undefined) {
      listeners.get(sessionId)?.(method, params);
      return;
    }
    const request = waiting.get(id);
    waiting.delete(id);
    if (error) request?.reject(new Error(error.message));
    else request?.resolve(result);
  }

  fromBrowser.on("data", (data: Buffer) => {
    let rest = data;
    for (let end = rest.indexOf(END); end >= 0; end = rest.indexOf(END)) {
      receive(Buffer.concat([...parts, rest.subarray(0, end)]).toString());
      parts = [];
      rest = rest.subarray(end + 1);
    }
    if (rest.length > 0) parts.push(rest);
  });
  const end = () => {
    for (const { reject } of waiting.values()) reject(new Error("The browser is gone"));
    waiting.clear();
  };
  fromBrowser.on("close", end);
  fromBrowser.on("error", end);
  toBrowser.on("error", end);

  return {
    send: (method, params = {}, sessionId) =>
      new Promise((resolve, reject) => {
        if (!toBrowser.writable) return reject(new Error("The browser is gone"));
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
      }),
    listen: (sessionId, listener) => listeners.set(sessionId, listener),
    forget: (sessionId) => listeners.delete(sessionId),
  };
}
