// The control panel can change every setting, so its page and its socket need a secret that is new at each start.

import { createHash, randomBytes, timingSafeEqual } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { PANEL_PATH, TOKEN_PARAMETER } from "../../../contract/bridge";

export interface PanelAccess {
  /** Where the panel opens. */
  pageAddress(origin: string): string;
  hasToken(url: URL): boolean;
  /** The page's scripts and styles are asked for without the token; its cookie speaks for them, and for nothing else. */
  hasCookie(request: IncomingMessage): boolean;
  cookieFor(request: IncomingMessage): string;
}

export function createPanelAccess(token = randomBytes(24).toString("base64url")): PanelAccess {
  // Other local servers see this cookie too, since browsers do not tell ports apart: it must not give the token away.
  const pass = createHash("sha256").update(token).digest("base64url");
  return {
    pageAddress: (origin) => `${origin}${PANEL_PATH}?${TOKEN_PARAMETER}=${token}`,
    hasToken: (url) => isSame(url.searchParams.get(TOKEN_PARAMETER), token),
    hasCookie: (request) =>
      (request.headers.cookie ?? "")
        .split("; ")
        .some((cookie) => isSame(cookie, `${cookieName(request)}=${pass}`)),
    cookieFor: (request) => `${cookieName(request)}=${pass}; Path=${PANEL_PATH}; HttpOnly; SameSite=Strict`,
  };
}

const cookieName = (request: IncomingMessage) => `tarvel-panel-${request.socket.localPort}`;

function isSame(given: string | null, expected: string): boolean {
  const digest = (text: string) => createHash("sha256").update(text).digest();
  return given !== null && timingSafeEqual(digest(given), digest(expected));
}
