// What each address of the local server gives.

import type { IncomingMessage, ServerResponse } from "node:http";
import { join } from "node:path";
import { PANEL_PATH } from "../../../contract/bridge";
import type { PanelAccess } from "./panel-access";
import { refuse } from "./server";
import { findFile, sendFile } from "./static-files";

// Pages stay fresh through a restart of the program, and load nothing from outside.
const PAGE_HEADERS = {
  "Cache-Control": "no-store",
  "Content-Security-Policy": [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "font-src 'self' data:",
    "frame-ancestors 'self'",
    "connect-src 'self' ws://localhost:* ws://127.0.0.1:*",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join("; "),
};

export function createRoutes(programFolder: string, access: PanelAccess) {
  const publicFolders = [join(programFolder, "dist", "public"), join(programFolder, "public")];
  const panelFolders = [join(programFolder, "dist", "panel"), join(programFolder, "desktop", "ui")];

  return async (request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> => {
    const address = decoded(url.pathname);
    if (address.startsWith(PANEL_PATH)) {
      const file = address.slice(PANEL_PATH.length) || "index.html";
      if (access.hasToken(url)) response.setHeader("Set-Cookie", access.cookieFor(request));
      else if (file.endsWith(".html") || !access.hasCookie(request)) {
        refuse(response, 403, "Open the control panel from the address that Tarvel printed when it started.");
        return;
      }
      await sendFrom(panelFolders, file);
      return;
    }
    const track = /^\/api\/trackmap\/(\d{1,9})$/.exec(address);
    await sendFrom(publicFolders, track ? `data/tracks/${Number(track[1])}.json` : address.slice(1));

    async function sendFrom(folders: string[], name: string): Promise<void> {
      for (const folder of folders) {
        const file = await findFile(folder, name);
        if (!file) continue;
        await sendFile(request, response, file, name.endsWith(".html") ? PAGE_HEADERS : {});
        return;
      }
      refuse(response, 404);
    }
  };
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return "";
  }
}
