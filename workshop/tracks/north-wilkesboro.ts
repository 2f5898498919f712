import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building } from "../track-landmarks";

export default {
  id: 366,
  name: "North Wilkesboro",
  lapM: 1006,
  widthM: 14,
  headingDeg: 0,
  sections: oval([straight(118)], left(91, 90), straight(236), left(89, 80)),
  pitLane: [[-230, -8], ...alongside(-130, 130, -18), [230, -8]],
  around: [
    building(8, [0, -42, -60], [0, -42, 60]),
    building(8, [0, -60, -60], [0, -60, 60]),
    building(8, [0, -78, -30], [0, -78, 30]),
    building(20, [-125, 27], [125, 27]),
    building(12, [150, 25], [190, 25], [230, 25]),
    building(12, [420, 25], [580, 25]),
  ],
} satisfies CircuitDescription;
