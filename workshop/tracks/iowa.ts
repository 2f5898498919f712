import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield } from "../track-landmarks";

export default {
  id: 559,
  alsoIds: [169],
  name: "Iowa",
  lapM: 1379,
  widthM: 16,
  headingDeg: 0,
  sections: oval([left(13, 420), straight(70)], left(83.5, 135), straight(262)),
  pitLane: [[-260, -9], [-170, -22], [0, -30], [170, -22], ...alongside(260, 410, -13), [470, -9]],
  around: [
    ...infield(-70, 70, 62),
    building(20, [-190, 30], [-95, 30], [0, 30], [95, 30], [190, 30]),
    building(10, [0, -205, -50], [0, -205, 50]),
  ],
} satisfies CircuitDescription;
