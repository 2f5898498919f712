// Files of the operator's that must be whole at every moment, whenever the power goes.

import { randomUUID } from "node:crypto";
import { mkdir, open, rename, rm } from "node:fs/promises";
import { dirname } from "node:path";

/** Sliders change a setting ten times a second; the disk needs to hear of it only now and then. */
const WRITE_AFTER_MS = 300;
/** A full disk may have room again. */
const TRY_AGAIN_MS = 30_000;

/** Of a file that is being written. One that is left behind was never finished. */
export const FRESH_ENDING = ".new";

export interface SavedFile {
  /** Writes what the file has to hold by then. */
  saveSoon(): void;
  /** Writes what is not on disk yet, and rejects when it can't. */
  close(): Promise<void>;
}

/** `complain` hears once of each reason for which it can't be written, and `recover` when it could be after all. */
export function createSavedFile(
  path: string,
  text: () => string,
  complain: (reason: string) => void,
  recover = () => {},
): SavedFile {
  // Should another program write here too, whoever comes last wins, but with a whole file.
  const freshPath = `${path}.${randomUUID()}${FRESH_ENDING}`;
  let timer: NodeJS.Timeout | undefined;
  let writing = Promise.resolve();
  let complaint = "";

  function writeNow(): void {
    clearTimeout(timer);
    timer = undefined;
    const written = text();
    writing = writing
      .then(() => replaceFile(path, freshPath, written))
      .then(
        () => {
          if (complaint !== "") recover();
          complaint = "";
        },
        ({ message }: Error) => {
          if (message !== complaint) complain(message);
          complaint = message;
          timer ??= setTimeout(writeNow, TRY_AGAIN_MS);
        },
      );
  }

  return {
    saveSoon() {
      timer ??= setTimeout(writeNow, WRITE_AFTER_MS);
    },
    async close() {
      if (timer) writeNow();
      await writing;
      clearTimeout(timer);
      timer = undefined;
      await rm(freshPath, { force: true });
      if (complaint !== "") throw new Error(complaint);
    },
  };
}

async function replaceFile(path: string, freshPath: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  const file = await open(freshPath, "w", 0o600);
  try {
    await file.writeFile(text);
    await file.sync();
  } finally {
    await file.close();
  }
  await rename(freshPath, path);
}

/** Where a damaged file is kept, so that nothing overwrites it. */
export function asideOf(path: string): string {
  return path.replace(/\.json$/, `.damaged-${Date.now()}.json`);
}
