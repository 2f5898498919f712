import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, unusedTrack } from "../track-landmarks";

export default {
  id: 232,
  name: "Indianapolis Raceway Park",
  lapM: 1104,
  widthM: 14,
  headingDeg: 0,
  sections: oval([straight(132)], left(90, 92), straight(264)),
  pitLane: [[-250, -8], ...alongside(-150, 150, -19), [250, -8]],
  around: [
    building(8, [0, -40, -70], [0, -40, 70]),
    building(8, [0, -56, -70], [0, -56, 70]),
    building(8, [0, -72, -70], [0, -72, 70]),
    building(18, [-140, 27], [140, 27]),
    building(10, [450, 25], [620, 25]),
    // The drag strip.
    unusedTrack(16, [552, 130, -420], [552, 130, 500]),
    building(14, [552, 155, -300], [552, 155, 100]),
  ],
} satisfies CircuitDescription;
