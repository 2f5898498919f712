import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test, vi } from "vitest";
import { listenWhereAllowed } from "./server";

test("a port that the system keeps for itself is passed over", async () => {
  const server = createServer();
  const listen = server.listen.bind(server) as (...given: unknown[]) => typeof server;
  const asked: number[] = [];
  vi.spyOn(server, "listen").mockImplementation((...given: unknown[]) => {
    asked.push(given[0] as number);
    if (asked.length === 3) return listen(...given);
    queueMicrotask(() => server.emit("error", Object.assign(new Error("reserved"), { code: "EACCES" })));
    return server;
  });
  await listenWhereAllowed(server, 8186);
  expect(asked).toEqual([8186, 18_186, 0]);
  expect((server.address() as AddressInfo).port).toBeGreaterThan(0);
  server.close();
});
