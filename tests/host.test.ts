import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { FEED_PATH } from "../contract/feed";
import { type RunningHost, startHost } from "./support";

function connect(host: RunningHost, client: string, origin = host.origin) {
  const socket = new WebSocket(host.origin.replace("http", "ws") + FEED_PATH, { origin });
  const messages: { event: string; data: Record<string, unknown> }[] = [];
  socket.on("message", (data) => messages.push(JSON.parse(data.toString())));
  socket.on("open", () =>
    socket.send(
      JSON.stringify({ event: "ClientReady", data: { client, target: "obs", path: "/left.html" } }),
    ),
  );
  return { socket, messages };
}

test("a page is greeted with the places first and the race last", async () => {
  const host = await startHost();
  const { socket, messages } = connect(host, "tower");
  await expect.poll(() => messages.some(({ event }) => event === "LivePositions")).toBe(true);
  socket.close();

  const kinds = [...new Set(messages.map(({ event }) => event))];
  const order = ["ServerReady", "RegionState", "SessionInfo", "Telemetry", "LivePositions"];
  expect(kinds.filter((kind) => order.includes(kind))).toEqual(order);
  expect(messages.find(({ event }) => event === "Telemetry")?.data.CarIdxLapDistPct).toHaveLength(64);
});

test("other web pages get no feed", async () => {
  const host = await startHost();
  const { socket } = connect(host, "tower", "http://elsewhere.example");
  const refusal = await new Promise<Error>((resolve) => socket.once("error", resolve));
  expect(refusal.message).toContain("403");
});
