import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test, vi } from "vitest";
import { WebSocketServer, WebSocket as WsSocket } from "ws";
import type { BridgeRequest } from "../../contract/bridge";
import { type Bridge, connectBridge } from "./bridge";

let host: WebSocketServer;
let bridge: Bridge;

async function startHost(port = 0, answer?: (request: BridgeRequest) => unknown): Promise<number> {
  host = new WebSocketServer({ host: "127.0.0.1", port });
  host.on("connection", (socket) =>
    socket.on("message", (data) => {
      const request = JSON.parse(String(data)) as BridgeRequest;
      const result = answer?.(request);
      if (result !== undefined) socket.send(JSON.stringify({ id: request.id, result }));
    }),
  );
  await once(host, "listening");
  return (host.address() as AddressInfo).port;
}

async function stopHost(): Promise<void> {
  for (const socket of host.clients) socket.terminate();
  await new Promise((resolve) => host.close(resolve));
}

const connect = (port: number) =>
  connectBridge(`ws://127.0.0.1:${port}/bridge`, WsSocket as unknown as typeof WebSocket);

afterEach(async () => {
  bridge.close();
  await stopHost();
});

test("answers reach their own question, notices everyone who listens", async () => {
  const port = await startHost(0, ({ operation, arguments: values }) => [operation, ...values]);
  bridge = connect(port);
  // Asked before the socket is open.
  const answers = await Promise.all([bridge.api.getVersion(), bridge.api.setBrowserPosition(1, 2)]);
  expect(answers).toEqual([["getVersion"], ["setBrowserPosition", 1, 2]]);
  expect(await bridge.api.i18n.set("es")).toEqual(["i18n.set", "es"]);

  const heard: unknown[] = [];
  const stop = bridge.api.onSDKStatus((isConnected) => heard.push(isConnected));
  const announce = (payload: unknown) => {
    for (const socket of host.clients) socket.send(JSON.stringify({ notice: "onSDKStatus", payload }));
  };
  announce(true);
  await vi.waitFor(() => expect(heard).toEqual([true]));
  stop();
  announce(false);
  await bridge.api.getVersion();
  expect(heard).toEqual([true]);
});

test("a question settles when the host goes away, and works again when it is back", async () => {
  const port = await startHost();
  bridge = connect(port);
  const presence: boolean[] = [];
  bridge.onPresence((isThere) => presence.push(isThere));
  const unanswered = bridge.api.getVersion();
  unanswered.catch(() => {});
  await vi.waitFor(() => expect(presence).toEqual([true]));
  await stopHost();
  await expect(unanswered).rejects.toThrow("away");
  await expect(bridge.api.getVersion()).rejects.toThrow("away");

  await startHost(port, () => "1.0.0");
  await vi.waitFor(() => expect(presence).toEqual([true, false, true]), 5000);
  expect(await bridge.api.getVersion()).toBe("1.0.0");
});
