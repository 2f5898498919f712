// Lap times of one kind or another have the edge of the region, also while the name tag shows. It stands above them then, and is as
// wide as their row.

import type { RegionStatus } from "../../../contract/feed";
import { BELOW_NAMETAG, REGION_SIZES } from "../../../contract/regions";
import { hearLapCards } from "../page/neighbours";

const STAND_BELOW: ReadonlySet<string> = new Set(Object.values(BELOW_NAMETAG).flat());
const WHOLE_ROW = 3;
/** One card alone is too narrow for a name. */
const TWO_CARDS_PX = 636;

/** `makeRoom` hears how wide the row is; 0 for none. Hand the result all that is news of the region. */
export function followCardsBelow(makeRoom: (widthPx: number) => void): (region: RegionStatus) => void {
  let below: string | undefined;
  let lapCards = WHOLE_ROW;

  function tell(): void {
    const isShortRow = below === "laptiming" && lapCards < WHOLE_ROW;
    makeRoom(below === undefined ? 0 : isShortRow ? TWO_CARDS_PX : REGION_SIZES.bottom.width);
  }

  hearLapCards((count) => {
    lapCards = count;
    tell();
  });
  return ({ visible }) => {
    below = visible.find((item) => STAND_BELOW.has(item));
    tell();
  };
}
