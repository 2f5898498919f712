import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield } from "../track-landmarks";

export default {
  id: 561,
  alsoIds: [31],
  name: "Richmond",
  lapM: 1207,
  widthM: 17,
  headingDeg: 0,
  sections: oval([left(26, 425)], left(77, 104), straight(262)),
  pitLane: [[-260, -9], [-180, -22], [0, -26], [180, -22], ...alongside(260, 360, -13), [420, -9]],
  around: [
    ...infield(-80, 80, 56),
    building(22, [-220, 32], [-110, 32], [0, 32], [110, 32], [220, 32]),
    building(16, [500, 30], [700, 30]),
  ],
} satisfies CircuitDescription;
