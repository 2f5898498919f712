import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { get, type IncomingMessage } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { brotliDecompressSync } from "node:zlib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type LocalServer, startServer } from "./server";
import { findFile, sendFile } from "./static-files";

const folder = mkdtempSync(join(tmpdir(), "tarvel-files-"));
const long = JSON.stringify(Array.from({ length: 40_000 }, (_, i) => i % 977));
let server: LocalServer;

beforeAll(async () => {
  writeFileSync(join(folder, "people.json"), long);
  writeFileSync(join(folder, "hand.glb"), long);
  writeFileSync(join(folder, "short.json"), "[1, 2]");
  server = await startServer({
    port: 0,
    answer: async (request, response, { pathname }) =>
      sendFile(request, response, (await findFile(folder, pathname.slice(1)))!),
    sockets: {},
    log: console.error,
  });
});
afterAll(async () => {
  await server.stop();
  rmSync(folder, { recursive: true });
});

async function fetched(name: string, headers: Record<string, string>) {
  const response = await new Promise<IncomingMessage>((answer) => {
    get({ port: server.port, path: `/${name}`, headers, agent: false }, answer);
  });
  return { status: response.statusCode, headers: response.headers, body: await buffer(response) };
}

test("a long text travels compressed to whoever can read that", async () => {
  const { headers, body } = await fetched("people.json", { "accept-encoding": "gzip, deflate, br" });
  expect(headers["content-encoding"]).toBe("br");
  expect(body.length).toBeLessThan(long.length / 10);
  expect(brotliDecompressSync(body).toString()).toBe(long);
  const again = { "accept-encoding": "gzip, deflate, br", "if-none-match": headers.etag! };
  expect((await fetched("people.json", again)).status).toBe(304);
  // A copy that was kept compressed does not answer for the plain file.
  expect((await fetched("people.json", { "if-none-match": headers.etag! })).status).toBe(200);
});

test.each<[string, string, Record<string, string>, string]>([
  ["to a reader without compression", "people.json", { "accept-encoding": "gzip" }, long],
  ["in parts", "people.json", { "accept-encoding": "br", range: "bytes=0-9" }, long.slice(0, 10)],
  ["when it is no text", "hand.glb", { "accept-encoding": "br" }, long],
  ["when it is short", "short.json", { "accept-encoding": "br" }, "[1, 2]"],
])("a file travels as it is %s", async (_, name, asked, expected) => {
  const { headers, body } = await fetched(name, asked);
  expect(headers["content-encoding"]).toBeUndefined();
  expect(headers["content-length"]).toBe(String(expected.length));
  expect(body.toString()).toBe(expected);
});
