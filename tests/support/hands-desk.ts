// Two control panels of one host, the people at them, and what has to hold whenever their hands rest.

import type { RegionStateRecord } from "../../contract/feed";
import { REGION_ITEMS, regionOf } from "../../contract/regions";
import type { OpenBridge } from "./bridge";
import { type Deed, doDeed } from "./hands-deeds";
import { whatIsStuck, whatItSays } from "./hands-panel";
import { createPromises, type Hand, type Outcome } from "./hands-promises";
import { hearAnswers, PATIENCE_MS, press, stopListening, windowOf } from "./hands-window";
import { type HostAddress, openBridge, openFeed } from "./host";

/** `isHostBusy`: much is done in a panel before it hears an answer to the first of it. */
export async function openDesk(host: HostAddress, isHostBusy: boolean) {
  // A connection of its own, so what the host has stored is read without going through either
  // panel.
  const bridge = await openBridge(host);
  const pages = openPages(host);
  const windows = { first: await windowOf("first", host), second: await windowOf("second", host) };
  const both = Object.values(windows);
  const promises = createPromises();
  const done: string[] = [];
  const complaints: string[] = [];
  const outcome = () => outcomeOf(bridge);

  const broken = async () => promises.broken(await outcome()).map((what) => `not as it was set: ${what}`);

  // Forgetting comes last: what was broken is noted once, and deeds that follow start without old
  // promises.
  async function settle(): Promise<void> {
    complaints.push(...(await lasting(broken)));
    promises.forget();
  }

  // Looks once and may find what is only on its way, so it is called through `lasting`. Both
  // panels are read side by side to keep the two readings close in time.
  async function faults(): Promise<string[]> {
    const [mine = {}, theirs = {}] = await Promise.all(both.map(({ panel }) => panel.evaluate(whatItSays)));
    const stuck = await Promise.all(both.map(({ panel }) => panel.evaluate(whatIsStuck)));
    return [
      ...(await broken()),
      // A notice has its settings only once somebody has opened them.
      ...Object.keys(mine)
        .filter((name) => name in theirs && mine[name] !== theirs[name])
        .map((name) => `${name} is "${mine[name]}" in one panel, and "${theirs[name]}" in the other`),
      ...stuck.flat().map((what) => `stuck: ${what}`),
      ...(await pages.faults(bridge)),
    ];
  }

  return {
    done,
    outcome,
    // Asks both the windows and the complaints, since a lost host may show up first as a deed that
    // failed with that message.
    hasLostHost: () =>
      both.some(({ hasLostHost }) => hasLostHost) ||
      complaints.some((what) => what.includes("The host is away")),
    async act(whose: keyof typeof windows, deed: Deed): Promise<void> {
      const { panel } = windows[whose];
      // `void` drops the number that push returns. A deed that fails thus ends in undefined below,
      // and is noted as a complaint but not as done.
      const complain = (what: string) => void complaints.push(`${whose}: ${what}`);
      if (isHostBusy) await stopListening(panel);
      const hand: Hand = {
        panel,
        complain,
        press: (selector, clicks) => press(panel, selector, clicks),
        promise: (record, part, isKept) => promises.add({ whose, record, part, isKept }),
        settle,
      };
      // One deed that fails does not end the burst: its message is kept, and the next deed goes on
      // from whatever state the panel is in.
      const what = await doDeed(hand, deed).catch(({ message }: Error) =>
        complain(`${deed.does} could not be done: ${message}`),
      );
      if (what) done.push(`${whose}: ${what}`);
    },
    // The order matters: answers first, then both panels as they stand, then the second one opened
    // anew.
    async faultsAtRest(): Promise<string[]> {
      for (const { panel } of both) {
        await hearAnswers(panel);
        // What was typed is left.
        await panel.evaluate(() => (document.activeElement as HTMLElement).blur());
      }
      // Kept apart from the look after the reload, which would wipe out a wrong value that only
      // the second panel was showing.
      const found = await lasting(faults);
      // A panel that is opened anew says what the host has stored.
      await windows.second.panel.reload();
      // Compares the first panel, which has lived through the burst, with one that has just read
      // its settings. The same fault may therefore be listed twice.
      return [...complaints, ...found, ...(await lasting(faults))];
    },
    /** Gives what stands in the consoles. */
    async leave(): Promise<string[]> {
      // Gathered before the panels leave their pages, so errors caused by leaving are not counted.
      const errors = both.flatMap(({ panel }) => panel.errors);
      await Promise.all(both.map(({ panel }) => panel.goto("about:blank")));
      bridge.close();
      pages.close();
      return errors;
    },
  };
}

/**
 * The calls follow one another, so this is no snapshot of a single moment. A mismatch from a
 * change in between goes away at the next look.
 */
async function outcomeOf({ call }: OpenBridge): Promise<Outcome> {
  const director = await call("directorConsole");
  return {
    config: await call("getConfig"),
    language: (await call("i18n.get")).setting,
    isDirecting: director.ok && director.auto.active,
  };
}

/** In the streaming software. Those of the others would only keep this process from the panels. */
const PAGES = ["tower", "information", "nametag", "racewinner", "last4laps", "championship", "pointsbyround"];

function openPages(host: HostAddress) {
  const pages = PAGES.map((client) => openFeed(host, client));
  return {
    async faults({ call }: OpenBridge): Promise<string[]> {
      const airTimes = await call("getAirTimes");
      const { regions } = await call("getConfig");
      // The last record that the first page got stands for all of them here.
      const told = pages[0]!.last("RegionState") as unknown as RegionStateRecord;
      return Object.values(REGION_ITEMS)
        .flat()
        .flatMap((item) => {
          const region = regionOf(item);
          const isShown = told.regions[region].visible.includes(item);
          const isSwitchedOn = regions[region].items[item]!.obs;
          const isOnAir = airTimes[item]?.targets.includes("obs") === true;
          // Only the "obs" target is compared, since these pages are the ones in the streaming
          // software. An item on air elsewhere is no fault when they do not show it.
          return [
            isShown && !isSwitchedOn && `"${item}" is switched off, and its page shows it`,
            isOnAir && !isShown && `"${item}" is said to be on air, and its page does not show it`,
          ];
        })
        .filter((fault) => fault !== false);
    },
    close() {
      for (const { socket } of pages) socket.close();
    },
  };
}

const LOOKS_EVERY_MS = 100;

/** Answers on their way take their time. What is wrong after that stays wrong. */
async function lasting(find: () => Promise<string[]>): Promise<string[]> {
  // Sets a limit, not a fixed wait: faults that are gone at the third look end this after about
  // 200 ms.
  const until = Date.now() + PATIENCE_MS;
  for (;;) {
    const faults = await find();
    // Gives only what the last look found, so a fault that has passed in the meantime is not
    // reported. There is at least one look, even if it takes longer than the limit.
    if (faults.length === 0 || Date.now() > until) return faults;
    await new Promise((resolve) => setTimeout(resolve, LOOKS_EVERY_MS));
  }
}
