import { type CircuitDescription, left, oval, straight } from "../track-description";
import { beside, building, unusedTrack } from "../track-landmarks";

export default {
  id: 161,
  name: "Thompson",
  lapM: 1006,
  widthM: 15,
  land: "forest",
  headingDeg: 0,
  sections: oval([straight(125)], left(90, 80), straight(250)),
  pitLane: [[-240, -8], ...beside(-140, 140, -18), [240, -8]],
  around: [
    building(20, [-130, 28], [130, 28]),
    building(7, [0, -40, -80], [0, -40, 60]),
    building(7, [0, -56, -80], [0, -56, 60]),
    building(7, [0, -72, -80], [0, -72, 60]),
    building(10, [430, 25], [520, 25]),
    building(10, [180, 25], [210, 25], [240, 25]),
    // The road course leaves the oval through the back straight.
    unusedTrack(10, [400, 8], [400, 90, 60], [400, 190, 20], [400, 230, 160], [400, 120, 230], [620, 8]),
  ],
} satisfies CircuitDescription;
