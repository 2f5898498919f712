import { EventEmitter } from "node:events";
import { setTimeout } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { type BridgeParts, createBridge } from "./bridge";

test.each([
  ["is done where the operator has closed it right after that", 1001, 1],
  ["is left undone where it had given up on the host", 1005, 0],
])("what a panel asks for together with its farewell %s", async (_, code, times) => {
  const takeOverlayOff = vi.fn();
  const bridge = createBridge({ operations: { takeOverlayOff }, settings: {} } as unknown as BridgeParts);
  const socket = Object.assign(new EventEmitter(), { OPEN: 1, readyState: 1, send() {} });
  bridge.accept(socket as unknown as WebSocket, {} as never);
  socket.emit("message", JSON.stringify({ id: 1, operation: "takeOverlayOff", arguments: ["podium"] }));
  socket.readyState = 2;
  await setTimeout(5);
  socket.emit("close", code);
  await setTimeout(5);
  expect(takeOverlayOff).toHaveBeenCalledTimes(times);
});
