// The chat service's own page: where it lives, and how its messages look over the race.

import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { ConfigSections } from "../../../contract/configuration";
import { CHAT_FILES } from "../../../public/css/typefaces.mjs";

const CHAT_SERVICE = "https://streamlabs.com";

/** The code lets anybody read along, so this address is never logged. */
export function chatAddress(code: string, service = CHAT_SERVICE): string {
  return `${service}/widgets/chat-box/v1/${encodeURIComponent(code)}`;
}

export type ChatColours = Pick<
  ConfigSections["streamlabs"],
  "nameColor" | "backgroundColor" | "messageColor"
>;

/** New messages come in at the bottom and push the others up. None of them fades. */
const chatStyle = ({ nameColor, backgroundColor, messageColor }: ChatColours) => `
html, body { margin: 0; height: 100%; overflow: hidden; background: transparent !important; }
#log {
  position: fixed; inset: auto 0 0 0; padding: 0; margin: 0;
  display: flex; flex-direction: column; justify-content: flex-end; gap: 4px;
  font: 500 16px/1.35 tarvel-0, tarvel-1, tarvel-2, "Segoe UI", "Helvetica Neue", Arial, sans-serif;
}
#log > div {
  flex: none; box-sizing: border-box; width: 100%; margin: 0; padding: 6px 10px;
  background: ${backgroundColor} !important; border-left: 3px solid ${nameColor};
  overflow-wrap: anywhere; text-shadow: none;
  animation: none !important; transition: none !important; opacity: 1 !important;
}
#log .meta, #log .name { color: ${nameColor} !important; font-weight: 700; }
#log .message { color: ${messageColor} !important; }
#log img { height: 1.35em; vertical-align: bottom; }
`;

/** The typeface of all graphics, letters of most languages that write in Latin ones included. */
export function readChatFonts(programFolder: string): Promise<string[]> {
  const folder = join(programFolder, "dist", "public", "fonts");
  return Promise.all(CHAT_FILES.map((file) => readFile(join(folder, file), "base64")));
}

/**
 * Runs in the page, which cannot load anything from this PC. A sheet and a typeface made by script are welcome where
 * the page's own rules forbid others.
 */
export const styleScript = (colours: ChatColours, fonts: readonly string[]) => `{
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(${JSON.stringify(chatStyle(colours))});
  const others = document.adoptedStyleSheets.filter((other) => other !== window.tarvelStyle);
  document.adoptedStyleSheets = [...others, (window.tarvelStyle = sheet)];
  window.tarvelFonts ??= ${JSON.stringify(fonts)}.map((font, index) => {
    const bytes = Uint8Array.from(atob(font), (character) => character.charCodeAt(0));
    return document.fonts.add(new FontFace("tarvel-" + index, bytes, { weight: "200 900" }));
  }).length;
}`;

export interface ChatMessage {
  name: string;
  text: string;
}

export const SAMPLES_SHOWN_MS = 15_000;

export function sampleMessages(texts: Record<string, string>): ChatMessage[] {
  return ["Ana_GP", "PitWallPete", "slipstream_77", "Zoe"].map((name, index) => ({
    name,
    text: texts[`streamlabs.sample${index + 1}`] ?? "",
  }));
}

/** Runs in the page: messages as the service itself would add them. */
export const sampleScript = (messages: readonly ChatMessage[]) => `{
  const log = document.querySelector("#log");
  for (const { name, text } of ${JSON.stringify(messages)}) {
    const line = document.createElement("div");
    line.dataset.tarvelSample = "";
    const part = (className, content, parent = line) => {
      const element = document.createElement("span");
      element.className = className;
      element.textContent = content;
      parent.append(element, " ");
      return element;
    };
    part("name", name, part("meta", ""));
    part("message", text);
    log.append(line);
  }
}`;

export const REMOVE_SAMPLES = `for (const line of document.querySelectorAll("[data-tarvel-sample]")) line.remove()`;
