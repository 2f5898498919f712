// Sends files from the few folders that are open to pages, and nothing from outside them.

import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join, normalize } from "node:path";
import { pipeline } from "node:stream/promises";

const TYPES: Record<string, string> = {
  ".aac": "audio/aac",
  ".css": "text/css; charset=utf-8",
  ".flac": "audio/flac",
  ".glb": "model/gltf-binary",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".m4a": "audio/mp4",
  ".map": "application/json; charset=utf-8",
  ".mp3": "audio/mpeg",
  ".oga": "audio/ogg",
  ".ogg": "audio/ogg",
  ".opus": "audio/ogg",
  ".png": "image/png",
  ".svg": "image/svg+xml; charset=utf-8",
  ".wav": "audio/wav",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

export interface FoundFile {
  path: string;
  size: number;
  modifiedMs: number;
}

/** Another one as soon as the file has changed. */
export const versionOf = ({ size, modifiedMs }: FoundFile): string =>
  `${size.toString(36)}-${Math.round(modifiedMs).toString(36)}`;

/** The file that an address names within a folder; the address is the decoded part below the folder's own. */
export async function findFile(folder: string, address: string): Promise<FoundFile | undefined> {
  if (!staysInside(address)) return undefined;
  const path = join(folder, normalize(address));
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) return undefined;
  return { path, size: found.size, modifiedMs: found.mtimeMs };
}

// Windows also reads backslashes, drive letters and streams ("page.html::$DATA"), so none of them may pass anywhere.
function staysInside(address: string): boolean {
  if (/[\\:\0]/.test(address)) return false;
  return address.split("/").every((part) => !part.startsWith("."));
}

/** Lets the browser keep the file, but ask each time whether it is still the newest. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: FoundFile,
  headers: Record<string, string> = {},
): Promise<void> {
  const type = TYPES[extname(file.path).toLowerCase()] ?? "application/octet-stream";
  const tag = `"${versionOf(file)}"`;
  const all: Record<string, string> = {
    "Content-Type": type,
    "Cache-Control": "no-cache",
    ETag: tag,
    ...noteOf(file.size),
    ...headers,
  };
  if (all["Cache-Control"] !== "no-store" && request.headers["if-none-match"] === tag) {
    response.writeHead(304, { ...all, ...noteOf(0) }).end();
    return;
  }
  const range = requestedRange(request.headers.range, file.size);
  if (range) {
    const { from, to } = range;
    response.writeHead(206, {
      ...all,
      "Accept-Ranges": "bytes",
      "Content-Range": `bytes ${from}-${to}/${file.size}`,
      ...noteOf(to - from + 1),
      "Content-Length": to - from + 1,
    });
    if (request.method === "HEAD") response.end();
    else await pipeline(createReadStream(file.path, { start: from, end: to }), response);
    return;
  }
  response.writeHead(200, { ...all, "Accept-Ranges": "bytes", "Content-Length": file.size });
  if (request.method === "HEAD") response.end();
  else await pipeline(createReadStream(file.path), response);
}

/** How much follows, for pages to find out what they have only in part when the host ends meanwhile. Their scripts see no other header. */
const noteOf = (bytes: number) => ({ "Server-Timing": `bytes;dur=${bytes}` });

// Browsers ask for parts of a sound when it is sought or started again; without an answer in parts it will not seek.
function requestedRange(header: string | undefined, size: number): { from: number; to: number } | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (first === undefined || last === undefined || (!first && !last)) return undefined;
  const from = first ? Number(first) : Math.max(0, size - Number(last));
  const to = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return from <= to ? { from, to } : undefined;
}
