// The session document as the simulator keeps it in memory.

import { repairUtf8Mojibake } from "../../../../public/js/driver-format-core";
import { textUpToZero } from "./memory";

const utf8 = new TextDecoder("utf-8", { fatal: true });

/** How the operator's car is set up is nobody else's business, and no graphic reads it. */
const CAR_SETUP = /^CarSetup:.*\n?(?: .*\n?)*/m;

/** The bytes 0x80 to 0x9F of Windows' code page 1252, which otherwise is Latin-1. Node reads those wrongly. */
export const WINDOWS_LETTERS = "€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ";

export function documentText(bytes: Buffer): string {
  return textUpToZero(bytes)
    .replace(CAR_SETUP, "")
    .replace(/[\x80-\xFF]+/g, accented);
}

/** Changes with the event. Sessions on one's own have no number: each is a simulator of its own. */
export function eventNumber(text: string): number {
  return Number(/^ SubSessionID: (\d+)/m.exec(text)?.[1] ?? 0);
}

/** Names stand there in UTF-8 or in Windows' own encoding, depending on the program that they were typed into. */
function accented(letters: string): string {
  try {
    return repairUtf8Mojibake(utf8.decode(Buffer.from(letters, "latin1")));
  } catch {
    return letters.replace(/[\x80-\x9F]/g, (letter) => WINDOWS_LETTERS[letter.charCodeAt(0) - 0x80]!);
  }
}
