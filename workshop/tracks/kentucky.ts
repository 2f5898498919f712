import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, grandstand, infield, lake } from "../track-landmarks";

export default {
  id: 371,
  alsoIds: [188],
  name: "Kentucky",
  lapM: 2414,
  widthM: 17,
  headingDeg: 0,
  sections: oval([left(14, 240), straight(200)], left(83, 234), straight(488), left(83, 228)),
  pitLane: [
    [-460, -9],
    [-330, -24],
    [-160, -32],
    [0, -46],
    [160, -32],
    [330, -24],
    ...alongside(500, 760, -13),
    [820, -9],
  ],
  around: [
    ...infield(-140, 140, 92),
    building(24, [-340, 34], [-180, 34], [-60, 34], [60, 34], [180, 34], [340, 34]),
    grandstand(470, 520, 34),
    lake([0, -400, 100], [0, -400, 200], [0, -340, 210], [0, -340, 90]),
  ],
} satisfies CircuitDescription;
