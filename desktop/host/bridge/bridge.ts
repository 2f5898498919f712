// Carries the control panel's calls to the host's operations, and the host's notices to every open panel.

import { setImmediate } from "node:timers/promises";
import type { WebSocket } from "ws";
import type {
  BridgeNotice,
  BridgeNotices,
  BridgeOperations,
  BridgeReply,
  NoticeName,
  OperationName,
} from "../../../contract/bridge";
import { isObject } from "../../../public/js/common/is-object";
import type { ConfigurationStore } from "../configuration/store";
import type { SocketRoad } from "../server/server";

/** Arguments come as the panel sent them, so every operation looks at its own. */
export type Operations = {
  [Name in OperationName]: (
    ...given: unknown[]
  ) => ReturnType<BridgeOperations[Name]> | Promise<ReturnType<BridgeOperations[Name]>>;
};

export interface Bridge extends SocketRoad {
  notify<Name extends NoticeName>(notice: Name, payload: BridgeNotices[Name]): void;
  /** No panel is open any more. */
  onDeserted(listener: () => void): void;
}

/** What a browser says for a page that is closed or loads anew. */
const PAGE_LEAVES = 1001;

/** Settings to import come in one message. Larger ones would hold up the race. */
const LARGEST_REQUEST = 4 * 1024 * 1024;

export interface BridgeParts {
  operations: Operations;
  settings: Pick<ConfigurationStore, "config" | "language" | "saved">;
  admits(url: URL): boolean;
  log(line: string): void;
}

export function createBridge({ operations, settings, admits, log }: BridgeParts) {
  const panels = new Set<WebSocket>();
  const desertedListeners: (() => void)[] = [];

  async function answer(text: string): Promise<BridgeReply | undefined> {
    const request = parsed(text);
    if (!request) return undefined;
    const { id, operation, given } = request;
    if (!Object.hasOwn(operations, operation))
      return { id, failure: `There is no operation "${operation}".` };
    const { config, language } = settings;
    try {
      const result = await operations[operation as OperationName](...given);
      // What was confirmed is still there when the power goes a moment later.
      if (settings.config !== config || settings.language !== language) await settings.saved();
      return { id, result };
    } catch (error) {
      log(`${operation} failed: ${(error as Error).stack}`);
      return { id, failure: (error as Error).message };
    }
  }

  const bridge: Bridge = {
    maxMessageBytes: LARGEST_REQUEST,
    admits,
    accept(socket) {
      panels.add(socket);
      const farewell = new Promise<number>((resolve) => socket.on("close", resolve));
      socket.on("message", async (data) => {
        // After a standstill old requests come in one go with the panel's farewell. It has told its operator that they failed, unless
        // he has closed it right after them.
        await setImmediate();
        if (socket.readyState !== socket.OPEN && (await farewell) !== PAGE_LEAVES) return;
        const reply = await answer(data.toString());
        if (reply) socket.send(JSON.stringify(reply));
      });
      socket.on("error", (error) => log(`A control panel was cut off: ${error.message}`));
      socket.on("close", () => {
        panels.delete(socket);
        if (panels.size === 0) for (const listener of desertedListeners) listener();
      });
    },
    notify(notice, payload) {
      const text = JSON.stringify({ notice, payload } satisfies BridgeNotice);
      for (const panel of panels) panel.send(text);
    },
    onDeserted: (listener) => desertedListeners.push(listener),
  };
  return bridge;
}

function parsed(text: string): { id: number; operation: string; given: unknown[] } | undefined {
  try {
    const request: unknown = JSON.parse(text);
    if (!isObject(request) || typeof request.id !== "number" || typeof request.operation !== "string")
      return undefined;
    const given = Array.isArray(request.arguments) ? request.arguments : [];
    return { id: request.id, operation: request.operation, given };
  } catch {
    return undefined;
  }
}
