// A circuit as the maps draw it, and the lists of circuits below `/data/`.

/** A circuit's outline and corners. */
export interface TrackRecord {
  id: number;
  name?: string;
  /** Of the real lap, which gives the drawing its scale. */
  lengthM?: number;
  /** One closed outline, in the units of the view box. */
  path: string;
  /** Four numbers, such as "0 0 1920 1080". */
  viewBox: string;
  /** Share of the path at which the start and finish line lies; without it, `offset` gives the same in percent. */
  baseline?: number | null;
  offset?: number | null;
  /** Share of the path at which the flat map draws that line, where its paint isn't where the lap begins. */
  startFinish?: number | null;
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
export type SceneryLayer = "active" | "background" | "inactive" | "pitroad" | "start-finish" | "turns";

/** "/data/tracks.json": by track id, the id of the circuit whose outline and drawings are served for it. */
export type TrackOutlines = Record<string, number>;

/** "/data/track-countries.json": by track id, the country as the flags name it. */
export type TrackCountries = Record<string, string>;

/** "/data/iracing-track-catalog.json" lists every layout that the simulator knows. */
export interface CatalogTrack {
  id: number;
  name: string;
  /** Degrees, north and east positive. */
  latitude: number;
  longitude: number;
  /** As the flags name it, or empty where a circuit stands nowhere. */
  country: string;
  place: string;
  /** Empty where a circuit has only one. */
  layout: string;
  kind: "road" | "oval" | "dirt_road" | "dirt_oval";
  lengthM: number;
  corners: number;
}
