import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield } from "../track-landmarks";

export default {
  id: 203,
  name: "Rockingham",
  lapM: 1609,
  widthM: 16,
  headingDeg: 0,
  sections: oval([left(7, 420), straight(150)], left(86.5, 128), straight(410)),
  pitLane: [[-350, -9], [-230, -22], [0, -27], [230, -22], ...alongside(350, 500, -13), [560, -9]],
  around: [
    ...infield(-110, 110, 60),
    building(20, [-220, 30], [-90, 30], [0, 30], [90, 30], [220, 30]),
    building(14, [660, 28], [860, 28]),
  ],
} satisfies CircuitDescription;
