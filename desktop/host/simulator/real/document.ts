// The session document as the simulator keeps it in memory.

import { repairUtf8Mojibake } from "../../../../public/js/driver-format-core";
import { textUpToZero } from "./memory";

const utf8 = new TextDecoder("utf-8", { fatal: true });

/** How the operator's car is set up is nobody else's business, and no graphic reads it. */
const CAR_SETUP = /^CarSetup:.*\n?(?: .*\n?)*/m;

export function documentText(bytes: Buffer): string {
  return textUpToZero(bytes)
    .replace(CAR_SETUP, "")
    .replace(/[\x80-\xFF]+/g, accented);
}

/** Changes with the event. Sessions on one's own have no number: each is a simulator of its own. */
export function eventNumber(text: string): number {
  return Number(/^ SubSessionID: (\d+)/m.exec(text)?.[1] ?? 0);
}

/** Names stand there in one of two encodings, depending on the program that they were typed into. */
function accented(letters: string): string {
  try {
    return repairUtf8Mojibake(utf8.decode(Buffer.from(letters, "latin1")));
  } catch {
    return letters;
  }
}
