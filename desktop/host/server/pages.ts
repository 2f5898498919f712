// How pages are sent: what each of them may load, and what the sources in streaming software bring along so that they never stay blank.

import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { join } from "node:path";
import { PANEL_PATH } from "../../../contract/bridge";
import type { FoundFile } from "./static-files";

const TRY_AGAIN_MS = 2000;
/** All files came, and nothing begins: one of them is damaged, or the streaming software too old. */
const HOPE_FOR_REPAIR_MS = 30_000;
/**
 * Nobody refreshes a source in the middle of a race. When Tarvel ends between a page and its scripts, the page itself asks until
 * Tarvel is back, and loads anew. Once they have begun, they look after the rest: see `public/js/region/lost-files.ts`.
 */
const BEGIN_ANEW = `
function beginAnew() {
  const isLost = ({ responseStart, encodedBodySize, serverTiming: [size] }) =>
    responseStart === 0 || encodedBodySize < size?.duration;
  const pauseMs = performance.getEntriesByType("resource").some(isLost) ? ${TRY_AGAIN_MS} : ${HOPE_FOR_REPAIR_MS};
  const ask = () => fetch(location.href).then(({ ok }) => ok ? location.reload() : beginAnew(), beginAnew);
  setTimeout(ask, pauseMs);
}
addEventListener("load", beginAnew);
`;

const pagePolicy = (pictures: string) => ({
  "Content-Security-Policy": [
    "default-src 'self'",
    `script-src 'self' 'sha256-${createHash("sha256").update(BEGIN_ANEW).digest("base64")}'`,
    "style-src 'self' 'unsafe-inline'",
    `img-src ${pictures}`,
    "font-src 'self' data:",
    // The panel tries a sound before it sends it.
    "media-src 'self' blob:",
    "connect-src 'self' ws://localhost:* ws://127.0.0.1:*",
    "frame-ancestors 'self'",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join("; "),
});
const PAGE_POLICY = pagePolicy("'self' data:");
// These show nothing but the pictures that the host captures of an outside page.
const MIRROR_PAGES = ["/browser.html", "/streamlabs.html"];
const MIRROR_POLICY = pagePolicy("blob:");

/** Region pages and mirrors. What lies deeper, such as the flags, is large and loaded by many frames. */
export function isSourcePage(address: string): boolean {
  return /^\/[^/]+\.html$/.test(address);
}

export function pageHeaders(address: string): Record<string, string> {
  if (!address.endsWith(".html")) return {};
  const policy = MIRROR_PAGES.includes(address) ? MIRROR_POLICY : PAGE_POLICY;
  // These stay open through a restart of the program, and must never come back as they were before it.
  const isFresh = isSourcePage(address) || address.startsWith(PANEL_PATH);
  return isFresh ? { ...policy, "Cache-Control": "no-store" } : policy;
}

export async function sendSourcePage(
  request: IncomingMessage,
  response: ServerResponse,
  { path }: FoundFile,
  headers: Record<string, string>,
): Promise<void> {
  const page = (await readFile(path, "utf8")).replace("<head>", `<head><script>${BEGIN_ANEW}</script>`);
  response.writeHead(200, {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Length": Buffer.byteLength(page),
    ...headers,
  });
  response.end(request.method === "HEAD" ? undefined : page);
}

/** Another one after each update, by which sources that stayed open know that what they have yet to load is gone. */
export function scriptsIn(programFolder: string): string {
  // This one names all others by what is in them.
  const first = readFileSync(join(programFolder, "dist", "public", "js", "region-app.js"));
  return createHash("sha256").update(first).digest("hex");
}
