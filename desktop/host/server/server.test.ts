import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test, vi } from "vitest";
import { listenWherePossible, portsFor, startServer } from "./server";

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
  await listenWherePossible(server, [8186, 18_186]);
  expect(asked).toEqual([8186, 18_186, 0]);
  expect((server.address() as AddressInfo).port).toBeGreaterThan(0);
  server.close();
});

test("whoever finds another user's Tarvel on his PC has the same address each evening, also when he is alone", async () => {
  const port = 10_000 + (process.pid % 10_000);
  const start = (dataFolder: string) =>
    startServer({
      ports: portsFor(port, dataFolder),
      answer: async (_, response) => void response.end(),
      sockets: {},
      log() {},
    });
  const hers = await start("hers");
  const his = await start("his");
  await his.stop();
  const next = await start("his");
  expect(next.port).toBe(his.port);
  await Promise.all([hers.stop(), next.stop()]);
  const alone = await start("his");
  expect(alone.port).not.toBe(his.port);
  expect(await fetch(`http://127.0.0.1:${his.port}`)).toMatchObject({ ok: true });
  await alone.stop();
});
