// After which graphics a sequence can start.

import {
  BLOCKING_ITEMS,
  type BlockingItem,
  REGION_ITEMS,
  REGIONS,
  type RegionItem,
} from "../contract/regions";

/** These always stand there, or come and go with the cars. The last one is a cut. */
const NEVER_OVER: readonly RegionItem[] = [
  ...(["standings", "trackmap", "trackmap3d", "relative"] as const),
  ...(["laptiming", "nametag", "pitstop", "corner"] as const),
  "replay",
];

/** Whatever waits for another graphic, or for one that there never was, would wait for ever. */
export function canBeFollowed(item: string): boolean {
  const items: readonly string[] = REGIONS.flatMap((region) => REGION_ITEMS[region]);
  return items.includes(item) && !(NEVER_OVER as readonly string[]).includes(item);
}

export function isOfferedTo(sequence: BlockingItem, item: string): boolean {
  // Two would wait for each other.
  const later: readonly string[] = BLOCKING_ITEMS.slice(BLOCKING_ITEMS.indexOf(sequence));
  return canBeFollowed(item) && !later.includes(item);
}
