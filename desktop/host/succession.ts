// One host follows another in the same program: the demonstration takes the place of a host that waits for the simulator, and makes
// way once that runs. The program itself makes way for a newer version.

import type { Arguments } from "./arguments";
import type { Host } from "./host";
import type { Wish } from "./running-host.mjs";
import { isNewer, isVersion } from "./updates/versions";

export type Race = Partial<Pick<Arguments, "at" | "track" | "port">>;

export interface SuccessionParts {
  open(race: Race): Promise<Host>;
  /** Settles once cars of the real simulator drive. */
  realSimulator(): Promise<void>;
  /** The one that runs. */
  version: string;
  /** Ends the program. */
  quit(): void;
  log(line: string): void;
}

export interface Succession {
  open(race: Race): Promise<void>;
  /** Somebody has started Tarvel once more, in that version. Never settles where this one ends: then he hears that it is gone. */
  grant(wish: Wish, itsVersion: string): Promise<void>;
  stop(): Promise<void>;
}

export function createSuccession(parts: SuccessionParts): Succession {
  const { open, realSimulator, version, quit, log } = parts;
  /** None while the next one is on its way: two would write into the same data folder. */
  let host: Host | undefined;
  /** Its cars are simulated: nobody misses their race. */
  let isDemonstration = false;
  let opening: Promise<void> = Promise.resolve();
  let isStopping = false;

  function replace(race: Race): Promise<void> {
    const before = host;
    host = undefined;
    opening = openAfter(before, race);
    return opening;
  }

  async function openAfter(before: Host | undefined, race: Race): Promise<void> {
    await before?.stop({ isReplaced: true }).catch((error: Error) => log(error.message));
    // Streaming software goes on with the addresses that it has.
    const port = before && { port: Number(new URL(before.panelAddress).port) };
    host = await open({ ...race, ...port });
    isDemonstration = race.at !== undefined || race.track !== undefined;
    if (isDemonstration) void makeWayForSimulator();
  }

  async function makeWayForSimulator(): Promise<void> {
    await realSimulator();
    if (isStopping) return;
    log("The simulator is here: its cars take the place of the simulated ones.");
    await replace({ at: undefined, track: undefined });
  }

  function makeWay(): Promise<void> {
    quit();
    return new Promise(() => {});
  }

  return {
    open: replace,
    async grant(wish, itsVersion) {
      if (wish === "quit") return makeWay();
      const newerVersion = isVersion(itsVersion) && isNewer(itsVersion, version) ? itsVersion : undefined;
      if (!host) {
        await opening;
        // It has opened with a panel.
        if (!newerVersion) return;
      }
      const hasCars = host?.hasCars();
      if (newerVersion && (!hasCars || isDemonstration)) {
        log(`Version ${newerVersion} takes over.`);
        return makeWay();
      }
      if (wish === "demonstrate" && !hasCars) await replace({ at: "race", track: undefined });
      else host?.showPanel(newerVersion);
    },
    async stop() {
      isStopping = true;
      await opening;
      await host?.stop();
    },
  };
}
