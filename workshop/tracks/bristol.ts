import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, yard } from "../track-landmarks";

export default {
  id: 365,
  alsoIds: [101, 287, 442],
  name: "Bristol",
  lapM: 858,
  widthM: 14,
  land: "forest",
  headingDeg: 0,
  sections: oval([straight(99)], left(90, 73.5), straight(198)),
  // Cars stop on both sides of the infield.
  pitLane: [[-345, -8], ...alongside(-299, 299, -17), [345, -8]],
  around: [
    yard([0, -44, -75], [0, -44, 75], [0, -104, 75], [0, -104, -75]),
    building(10, [0, -56, -60], [0, -56, 60]),
    building(10, [0, -74, -60], [0, -74, 60]),
    building(10, [0, -92, -60], [0, -92, 60]),
    // The stands close all the way round.
    building(34, [-99, 34], [99, 34]),
    building(34, [120, 34], [160, 34], [214, 34], [268, 34], [308, 34]),
    building(34, [330, 34], [528, 34]),
    building(34, [550, 34], [590, 34], [643, 34], [698, 34], [738, 34]),
  ],
} satisfies CircuitDescription;
