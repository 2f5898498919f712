/** What the simulator says of a car, as far as it tells where across the road it drives. */
export interface SideCar {
  idx: number;
  /** Metres, counted on from lap to lap. */
  s: number;
  /** Metres per second. */
  speed: number;
  /** As the simulator gives it; NaN when it does not. */
  steer: number;
  /** Where that was; `s` when missing. */
  steerAt?: number;
}
