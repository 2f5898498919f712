// Lap times of one kind or another have the edge of the region, also while the name tag shows. It stands above them then.

import type { RegionStatus } from "../../../contract/feed";
import { BELOW_NAMETAG } from "../../../contract/regions";

const STAND_BELOW: ReadonlySet<string> = new Set(Object.values(BELOW_NAMETAG).flat());

/**
 * `makeRoom` hears whether there are any, and whether the tag has only now got its place. Hand the result all that is news of the
 * region.
 */
export function followCardsBelow(
  makeRoom: (forRow: boolean, isNew: boolean) => void,
): (region: RegionStatus) => void {
  let hasPlace = false;

  return ({ visible }) => {
    const hadPlace = hasPlace;
    hasPlace = visible.includes("nametag");
    const hasRowBelow = visible.some((item) => STAND_BELOW.has(item));
    // A tag that has lost its place fades where it stood.
    if (hasPlace) makeRoom(hasRowBelow, !hadPlace);
  };
}
