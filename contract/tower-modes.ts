// What the tower shows beside the names.

export type TowerMode = "normal" | "tyreAge" | "pitStops" | "surname" | "bestLap" | "lastLap" | "battle";
export const TOWER_MODES: readonly TowerMode[] = Object.freeze([
  "normal",
  "tyreAge",
  "pitStops",
  "surname",
  "bestLap",
  "lastLap",
  "battle",
]);
