import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test, vi } from "vitest";
import { listenWherePossible } from "./server";

test("a port that another program has is passed over, and one that the system keeps for itself", async () => {
  const server = createServer();
  const listen = server.listen.bind(server) as (...given: unknown[]) => typeof server;
  const asked: number[] = [];
  vi.spyOn(server, "listen").mockImplementation((...given: unknown[]) => {
    asked.push(given[0] as number);
    if (asked.length === 3) return listen(...given);
    const code = asked.length === 1 ? "EADDRINUSE" : "EACCES";
    queueMicrotask(() => server.emit("error", Object.assign(new Error("taken"), { code })));
    return server;
  });
  await listenWherePossible(server, 8186);
  expect(asked).toEqual([8186, 18_186, 0]);
  expect((server.address() as AddressInfo).port).toBeGreaterThan(0);
  server.close();
});
