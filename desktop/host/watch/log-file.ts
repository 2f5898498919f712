// What happened on an evening, for whoever asks the next day.

import { appendFileSync, mkdirSync, renameSync, rmSync, statSync } from "node:fs";
import { dirname } from "node:path";
import { today } from "../../../public/js/common/wall-clock";

const LIMIT_BYTES = 2 ** 20;
/** No line takes more of that, whatever somebody's error has to say. */
const LONGEST_LINE = 0.1;

/** Together with the file before it, the log never takes twice the limit. */
export function openLogFile(path: string, limitBytes = LIMIT_BYTES): (line: string) => void {
  let bytes = statSync(path, { throwIfNoEntry: false })?.size ?? 0;

  function makeRoom(): void {
    const former = path.replace(/\.log$/, ".before.log");
    try {
      renameSync(path, former);
    } catch {
      // Somebody has it open. Its end is worth more than its beginning.
      rmSync(path, { force: true });
    }
    bytes = 0;
  }

  return (line) => {
    const entry = `${today().toISOString()} ${line.slice(0, LONGEST_LINE * limitBytes)}\n`;
    try {
      mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
      if (bytes + entry.length > limitBytes) makeRoom();
      appendFileSync(path, entry, { mode: 0o600 });
      bytes += entry.length;
    } catch {
      // A full disk is told in the panel, and the race goes on.
    }
  };
}
