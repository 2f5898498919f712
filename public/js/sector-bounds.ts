// The split of a lap, by the names under which host and graphics import it.
export { SECTOR_BOUNDS, SECTOR_MODEL, sectorIndex } from "./sector-bounds-core";
