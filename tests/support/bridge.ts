// A control panel, as far as the host sees it.

import { WebSocket } from "ws";
import {
  BRIDGE_PATH,
  type BridgeNotice,
  type BridgeOperations,
  type OperationName,
} from "../../contract/bridge";

export type OpenBridge = Awaited<ReturnType<typeof openBridge>>;

export async function openBridge({ panelAddress }: { panelAddress: string }) {
  const { origin, search } = new URL(panelAddress);
  const socket = new WebSocket(origin.replace("http", "ws") + BRIDGE_PATH + search, { origin });
  const notices: BridgeNotice[] = [];
  const waiting = new Map<number, (result: never) => void>();
  socket.on("message", (data) => {
    const message = JSON.parse(String(data));
    if ("notice" in message) notices.push(message);
    else waiting.get(message.id)?.(message.result as never);
  });
  await new Promise((resolve, reject) => socket.once("open", resolve).once("error", reject));
  let lastId = 0;
  const call = <Name extends OperationName>(operation: Name, ...given: Parameters<BridgeOperations[Name]>) =>
    new Promise<ReturnType<BridgeOperations[Name]>>((resolve) => {
      waiting.set(++lastId, resolve);
      socket.send(JSON.stringify({ id: lastId, operation, arguments: given }));
    });
  return { call, notices, close: () => socket.close() };
}
