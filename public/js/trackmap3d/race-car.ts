// What camera, cars and tags read of a race, whoever drives it: the live feed, a replay or the demo.
import type { LateralMode, LateralState } from "./estimator";
import type { SideCar } from "./side-car";

export interface Livery {
  /** "#" and six hex digits, like the others. */
  primary: string;
  accent: string;
  helmet: string;
  /** Of the glow behind the car and of its tag. */
  trail: string;
}

export interface RaceCar extends Livery, SideCar, LateralState {
  /** Upper case. */
  name: string;
  number: string;
  /** Running position from 1; 0 when there is none. */
  position: number;
  /** The car was put somewhere else, instead of driving there. Whoever draws it clears this. */
  jumped: boolean;
  /** Where a simulated car truly is, whatever the estimate says. */
  trueLat?: number;
  trueS?: number;
}

/** How well the estimate does beside simulated cars. */
export interface LateralStats {
  samples: number;
  absError: number;
  /** Pairs side by side, and those that are the right way round. */
  sideSamples: number;
  sideCorrect: number;
}

export interface RaceSource {
  /** Exactly those that are to be drawn. */
  readonly cars: RaceCar[];
  /** The same, leader first. */
  readonly order: RaceCar[];
  /** Seconds that the race has run here. */
  readonly time: number;
  readonly playerIdx: number;
  readonly camIdx: number;
  lateralMode: LateralMode;
  /** Hours, when the simulator tells. */
  readonly timeOfDay?: number;
  readonly stats?: LateralStats;
  step(dt: number): void;
  /** Puts cars at once where they were last seen. */
  catchUp?(): void;
  /** Seconds from car `a` to car `b` ahead of it. */
  timeGap(a: RaceCar, b: RaceCar): number;
  /** Metres forward from `a` to `b`, at most half a lap; negative when `b` is behind. */
  gapMeters(a: RaceCar, b: RaceCar): number;
  /** To the leader. Like the next one for whoever looks at the map from a console: nothing on it says either. */
  gapLabel(car: RaceCar): string;
  /** The leader's lap, or the kind of session. */
  lapLabel(): string;
}
