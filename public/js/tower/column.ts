// What stands in the column beside the names. The rows, their style and the heading over them all ask here, so that no number stands
// without its word, and no word over nothing.

import { state, type TowerDisplayMode } from "./state";

export type TowerColumn = TowerDisplayMode | "startingTyres";

export function columnShown(): TowerColumn {
  const { mode, towerMode, preStart, isCheckered, raceOver, hasTyres } = state;
  // Before the start there is nothing to count, and there are no laps.
  const isOnGrid = mode === "RACE" && preStart && !isCheckered && !raceOver;
  if (isOnGrid) return towerMode === "surname" || !hasTyres ? "surname" : "startingTyres";
  // Stops are counted in races alone.
  return towerMode === "pitStops" && mode !== "RACE" ? "normal" : towerMode;
}

/** A count stands in the column of the gaps. */
export function isStatColumn(column = columnShown()): boolean {
  return column === "tyreAge" || column === "pitStops";
}
