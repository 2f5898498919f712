// What the operator typed for the two mirrored pages, checked before anything is opened or stored.

import { isIP } from "node:net";
import type { HostAnswer } from "../../../contract/bridge";
import { CONFIG_FIELDS } from "../../../contract/configuration";
import { refuse } from "../refusal";
import { isPublicAddress } from "./outside/public-address";

const LONGEST_ADDRESS = CONFIG_FIELDS.browser.url.maxLength ?? 0;
const LONGEST_CODE = CONFIG_FIELDS.streamlabs.code.maxLength ?? 0;
const TOO_LONG = refuse("browser.urlTooLong", { max: LONGEST_ADDRESS });

/** The address in full, such as "https://example.com/" for "example.com". Empty stays empty. */
export function webPageAddress(typed: string): HostAnswer<{ url: string }> {
  const text = typed.trim();
  if (text === "") return { ok: true, url: "" };
  if (text.length > LONGEST_ADDRESS) return TOO_LONG;
  // "example.com:8080" is a host with its port, and "mailto:someone" is no web page.
  const hasScheme = /^[a-z][a-z0-9+.-]*:(?!\d)/i.test(text);
  const address = hasScheme ? text : `${isAtHome(text) ? "http" : "https"}://${text}`;
  if (!URL.canParse(address)) return refuse("browser.invalidUrl");
  const url = new URL(address);
  if (url.protocol !== "http:" && url.protocol !== "https:") return refuse("browser.unsupportedProtocol");
  if (url.username || url.password) return refuse("browser.credentialsInUrl");
  return url.href.length > LONGEST_ADDRESS ? TOO_LONG : { ok: true, url: url.href };
}

/** Programs on this PC and in the home network, such as a dashboard, have no certificate. */
function isAtHome(text: string): boolean {
  if (!URL.canParse(`http://${text}`)) return false;
  const name = new URL(`http://${text}`).hostname.replace(/^\[|\]$/g, "");
  if (isIP(name)) return !isPublicAddress(name);
  return !name.includes(".") || /\.(local|localhost|lan|home|internal)$/.test(name);
}

export function chatCode(typed: string): HostAnswer<{ code: string }> {
  const code = typed.trim();
  const isCode = /^[\w-]*$/.test(code) && code.length <= LONGEST_CODE;
  return isCode ? { ok: true, code } : refuse("streamlabs.invalidCode");
}
