import { type CircuitDescription, left, oval, straight } from "../track-description";
import { beside, building } from "../track-landmarks";

export default {
  id: 14,
  name: "South Boston",
  lapM: 644,
  widthM: 14,
  headingDeg: 0,
  sections: oval([straight(65)], left(90, 61), straight(130)),
  pitLane: [[-140, -8], ...beside(-70, 70, -18), [140, -8]],
  around: [
    building(20, [-80, 27], [80, 27]),
    building(7, [0, -42, -50], [0, -42, 50]),
    building(7, [0, -60, -50], [0, -60, 50]),
    building(7, [0, -78, -50], [0, -78, 50]),
    building(10, [260, 25], [350, 25]),
    building(12, [110, 26], [135, 26], [160, 26]),
  ],
} satisfies CircuitDescription;
