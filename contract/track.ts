/** A circuit's outline and corners, one served file for each track id of the simulator. */
export interface TrackRecord {
  id: number;
  name?: string;
  /** One closed outline, in the units of the view box. Ours have straight segments; an operator's own may hold curves. */
  path: string;
  /** Four numbers, such as "0 0 1920 1080". */
  viewBox: string;
  /** Share of the path at which the start and finish line lies; without it, `offset` gives the same in percent. */
  baseline?: number | null;
  offset?: number | null;
  /** The lap runs against the direction in which the path is drawn; without it, `reversed` says the same. */
  clockwise?: boolean | null;
  reversed?: boolean | null;
  cornerNumbers: CornerMark[];
  /** In the order of `cornerNumbers`. */
  cornerNames?: CornerMark[];
}

export interface CornerMark {
  x: number;
  y: number;
  label: string;
}

/** The scenery drawings that stand beside each outline, in the same units. */
export const SCENERY_LAYERS = Object.freeze([
  "active",
  "background",
  "inactive",
  "pitroad",
  "start-finish",
  "turns",
] as const);
export type SceneryLayer = (typeof SCENERY_LAYERS)[number];
