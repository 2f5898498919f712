// The split of a lap that host and graphics agree on. Its name travels with all sector data, and a receiver ignores
// data of another split.
import { SECTOR_MODEL } from "../../contract/positions";

export { SECTOR_MODEL };

/** Where sectors 1 and 2 end, as shares of the lap; sector 3 ends at the line. */
export const SECTOR_BOUNDS: readonly [number, number] = Object.freeze([1 / 3, 2 / 3] as const);

/** 0, 1 or 2; -1 for anything but a finite number. */
export function sectorIndex(lapDistPct: unknown): number {
  if (typeof lapDistPct !== "number" || !Number.isFinite(lapDistPct)) return -1;
  if (lapDistPct < SECTOR_BOUNDS[0]) return 0;
  return lapDistPct < SECTOR_BOUNDS[1] ? 1 : 2;
}

const sectorBounds = Object.freeze({ SECTOR_MODEL, SECTOR_BOUNDS, sectorIndex });

declare global {
  /** For the browser's console. */
  var SectorBoundsCore: typeof sectorBounds;
}
globalThis.SectorBoundsCore = sectorBounds;
