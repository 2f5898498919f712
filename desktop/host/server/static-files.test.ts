import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { get, type IncomingMessage } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type LocalServer, startServer } from "./server";
import { findFile, sendFile } from "./static-files";

const folder = mkdtempSync(join(tmpdir(), "tarvel-files-"));
const CONTENT = "[1, 2, 3, 5, 8]";
let server: LocalServer;

beforeAll(async () => {
  writeFileSync(join(folder, "numbers.json"), CONTENT);
  server = await startServer({
    ports: [],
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

async function fetched(headers: Record<string, string>) {
  const response = await new Promise<IncomingMessage>((answer) => {
    get({ port: server.port, path: "/numbers.json", headers, agent: false }, answer);
  });
  return { status: response.statusCode, headers: response.headers, body: String(await buffer(response)) };
}

test("a browser that has the newest file is told so, and gets nothing twice", async () => {
  const { status, headers, body } = await fetched({});
  expect([status, body]).toEqual([200, CONTENT]);
  expect(await fetched({ "if-none-match": headers.etag! })).toMatchObject({ status: 304, body: "" });
  expect(await fetched({ "if-none-match": '"an older one"' })).toMatchObject({ status: 200, body: CONTENT });
});

test.each([
  ["the beginning", "bytes=0-3", "[1, ", "bytes 0-3/15"],
  ["all from somewhere on", "bytes=10-", "5, 8]", "bytes 10-14/15"],
  ["the end", "bytes=-2", "8]", "bytes 13-14/15"],
  ["more than there is", "bytes=13-99", "8]", "bytes 13-14/15"],
])("a sound that is sought gets %s", async (_, range, body, place) => {
  const part = await fetched({ range });
  expect(part).toMatchObject({ status: 206, body });
  expect(part.headers["content-range"]).toBe(place);
});
