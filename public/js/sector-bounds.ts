export { SECTOR_BOUNDS, SECTOR_MODEL, sectorIndex } from "./sector-bounds-core";
