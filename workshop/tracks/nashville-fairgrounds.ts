import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, ovalWithin } from "../track-landmarks";

export default {
  id: 374,
  name: "Nashville Fairgrounds",
  lapM: 959,
  widthM: 14,
  land: "city",
  headingDeg: 0,
  sections: oval([left(8, 330), straight(62)], left(86, 86), straight(196)),
  pitLane: [[-215, -8], ...alongside(-125, 125, -18), [215, -8]],
  around: [
    // The quarter-mile oval within.
    ovalWithin(120, 42, 118),
    building(7, [0, -66, -40], [0, -66, 40]),
    building(7, [0, -82, -40], [0, -82, 40]),
    building(7, [0, -97, -40], [0, -97, 40]),
    building(22, [-130, 28], [0, 28], [130, 28]),
    building(10, [200, 24], [240, 24]),
    building(10, [400, 24], [560, 24]),
  ],
} satisfies CircuitDescription;
