// What the map consists of, and what can be done with it.

import type { Director } from "./camera";
import type { CarVisuals } from "./car-visuals";
import type { RaceSource } from "./race-car";
import type { Scenery } from "./scenery";
import type { Sky } from "./sky";
import type { Stage } from "./stage";
import type { Tags } from "./tags";
import type { TrackModel } from "./track";
import type { MapView, PerformanceLevel } from "./view";
import type { Zoom } from "./zoom";

export interface TrackMap {
  race: RaceSource;
  readonly zoom: Zoom;
  readonly cam: Director;
  readonly view: MapView;
  readonly track: TrackModel;
  readonly stage: Stage;
  /** A replay's, or that of the test page. */
  clock: { playing: boolean; speed: number };
  /** The region shows the map. */
  regionActive: boolean;
  setFormat(shape: string): void;
  setHour(hour: number): void;
  setPerformance(level: string): void;
  /** From the start again. */
  replaceRace(race: RaceSource): void;
  show(shown: boolean): void;
  showTurns(shown: boolean): void;
  /** The next picture shows every car at once where it is by then. */
  startAfresh(): void;
}

/** Everything that is in the picture, and who films it. */
export interface World {
  track: TrackModel;
  view: MapView;
  stage: Stage;
  sky: Sky;
  scenery: Scenery;
  zoom: Zoom;
  cam: Director;
  cars: CarVisuals;
  tags: Tags;
  /** How much a picture may cost. */
  perf: PerformanceLevel;
  /** Seconds that have passed and that the race has not run yet: its steps are all of one length. */
  accumulator: number;
}

export interface Film {
  /** From here on no picture comes by itself. */
  pause(): void;
  resume(): void;
  /** Drawn so far. */
  pictures(): number;
}
