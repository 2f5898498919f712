// Sequences that come by themselves: with a session, or after one another. Each of them comes once in a session.

import type { Configuration } from "../../../contract/configuration";
import type { SessionMode } from "../../../contract/positions";
import { BLOCKING_ITEMS, type BlockingItem } from "../../../contract/regions";
import type { Circumstances, Regions, Showing, WaitingShowing } from "./regions";

export function beginSession(
  regions: Regions,
  mode: SessionMode,
  { config }: Circumstances,
  nowMs: number,
): Regions {
  return comeByThemselves({ ...regions, cameByThemselves: [] }, tickedFor(mode, config), config, nowMs);
}

/** Whatever comes at the beginning has been there, or has been missed. */
export function joinRace(regions: Regions, { config, showings }: Circumstances, nowMs: number): Regions {
  const due = tickedFor("RACE", config).filter((item) => showings[item]?.comesAfterRace);
  const isDue = (item: string) => due.some((other) => other === item);
  const others = regions.cameByThemselves.filter((item) => !isDue(item));
  return comeByThemselves({ ...regions, cameByThemselves: others }, due, config, nowMs);
}

/** These are over, also when they never came, and the sequences that are set to follow them are due. */
export function endAll(
  regions: Regions,
  ended: readonly (Showing | WaitingShowing)[],
  { config }: Circumstances,
  nowMs: number,
): Regions {
  const rest: Regions = {
    ...regions,
    showings: regions.showings.filter((showing) => !ended.includes(showing)),
    waiting: regions.waiting.filter((waiting) => !ended.includes(waiting)),
  };
  const followers = BLOCKING_ITEMS.filter((item) =>
    ended.some((showing) => showing.item === config[item].startAfter),
  );
  return comeByThemselves(rest, followers, config, nowMs);
}

function tickedFor(mode: SessionMode, config: Configuration): BlockingItem[] {
  return BLOCKING_ITEMS.filter((item) => config[item].autoStartSession && config[item].sessionFilter[mode]);
}

function comeByThemselves(
  regions: Regions,
  items: readonly BlockingItem[],
  config: Configuration,
  nowMs: number,
): Regions {
  const fresh = items.filter((item) => !regions.cameByThemselves.includes(item));
  const isRunning = (item: BlockingItem) => regions.showings.some((showing) => showing.item === item);
  const wanted = fresh
    .filter((item) => !isRunning(item))
    .map((item): WaitingShowing => {
      const after = config[item].startAfter || undefined;
      return { item, byHand: false, sinceMs: nowMs, after };
    });
  const isWanted = ({ item }: WaitingShowing) => wanted.some((other) => other.item === item);
  return {
    ...regions,
    waiting: [...regions.waiting.filter((waiting) => !isWanted(waiting)), ...wanted],
    cameByThemselves: [...regions.cameByThemselves, ...fresh],
  };
}
