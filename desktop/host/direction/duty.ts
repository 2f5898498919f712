// Whether the automatic director is on duty. Only the operator says so: whoever takes the replay for a while, a simulator that is
// gone, and a host that falls over only interrupt him.

import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isObject } from "../../../public/js/common/is-object";
import { createSavedFile } from "../saved-file";

export interface Duty {
  /** Nothing while the operator directs. */
  readonly order: Order | undefined;
  give(order: Order | undefined): void;
  /** He has left the race for a replay of his own, or for whoever took the replay from him, and is not back yet. */
  readonly isAway: boolean;
  noteAway(isAway: boolean): void;
  /** There was nothing to direct for so long that nobody counts on him any more. */
  readonly hasLapsed: boolean;
  /** For every frame that he might direct. */
  goOn(): void;
  /** Writes what is not on disk yet. */
  close(): Promise<void>;
}

export interface Order {
  /** He directs the race as it was at the replay's point. */
  withPlayback: boolean;
  source: Source;
}

/** What the simulator runs. Whoever opens something else turns to other work, and does it himself. */
export type Source = "race" | "recording" | "demonstration";

/** Whoever drives alone the next day wants to choose his cameras himself. */
const LAPSES_AFTER_MS = 3600_000;
/** A host that is killed can't say any more when that was. */
const KEPT_EVERY_MS = 60_000;

export function openDuty(dataFolder: string, log: (line: string) => void): Duty {
  const path = join(dataFolder, "director.json");
  const found = readKept(path);
  let order = found?.order;
  let isAway = found?.isAway ?? false;
  let lastMs = found?.lastMs ?? 0;
  let keptMs = lastMs;
  const text = () => JSON.stringify(order ? { order, isAway, lastMs } : {});
  const file = createSavedFile(
    () => path,
    text,
    (reason) => log(`Whether the automatic director is on duty can't be kept for a restart: ${reason}`),
  );

  function keep(): void {
    keptMs = lastMs;
    void file.save();
  }

  return {
    get order() {
      return order;
    },
    give(next) {
      order = next;
      lastMs = Date.now();
      keep();
    },
    get isAway() {
      return isAway;
    },
    noteAway(next) {
      if (next === isAway) return;
      isAway = next;
      keep();
    },
    get hasLapsed() {
      return order !== undefined && Date.now() - lastMs > LAPSES_AFTER_MS;
    },
    goOn() {
      lastMs = Date.now();
      if (order && lastMs - keptMs > KEPT_EVERY_MS) keep();
    },
    async close() {
      // It matters less than everything else that is being written.
      await file.close().catch(() => {});
    },
  };
}

function readKept(path: string): { order: Order; isAway: boolean; lastMs: number } | undefined {
  try {
    const { order, isAway, lastMs }: Record<string, unknown> = JSON.parse(readFileSync(path, "utf8"));
    if (!isObject(order) || typeof lastMs !== "number") return undefined;
    // Of an unknown source there will be nothing to direct.
    return {
      order: { withPlayback: order["withPlayback"] === true, source: order["source"] as Source },
      isAway: isAway === true,
      lastMs,
    };
  } catch {
    return undefined;
  }
}
