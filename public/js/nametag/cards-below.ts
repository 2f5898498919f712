// Lap times of one kind or another have the edge of the region, also while the name tag shows. It stands above them then, and is as
// wide as their row.

import type { RegionStatus } from "../../../contract/feed";
import { BELOW_NAMETAG, REGION_SIZES } from "../../../contract/regions";
import { hearLapCards } from "../page/neighbours";

const STAND_BELOW: ReadonlySet<string> = new Set(Object.values(BELOW_NAMETAG).flat());
const WHOLE_ROW = 3;
/** Of lap timing, as the region draws them. One card alone is too narrow for a name. */
const TWO_CARDS_PX = 636;

/**
 * `makeRoom` hears how wide the row is, 0 for none, and whether the tag has only now got its place. Hand the result all that is news
 * of the region.
 */
export function followCardsBelow(
  makeRoom: (widthPx: number, isNew: boolean) => void,
): (region: RegionStatus) => void {
  let below: string | undefined;
  let lapCards = WHOLE_ROW;
  let hasPlace = false;

  // A tag that has lost its place fades where it stood.
  function tell(hadPlace: boolean): void {
    if (!hasPlace) return;
    const isShortRow = below === "laptiming" && lapCards < WHOLE_ROW;
    const widthPx = isShortRow ? TWO_CARDS_PX : REGION_SIZES.bottom.width;
    makeRoom(below === undefined ? 0 : widthPx, !hadPlace);
  }

  hearLapCards((count) => {
    lapCards = count;
    tell(hasPlace);
  });
  return ({ visible }) => {
    const hadPlace = hasPlace;
    hasPlace = visible.includes("nametag");
    below = visible.find((item) => STAND_BELOW.has(item));
    tell(hadPlace);
  };
}
