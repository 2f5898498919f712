/*
 * Describes a left-hand oval whose front stretch bends as well, with the pit lane on its inner
 * side.
 */
import { type CircuitDescription, left, oval, straight } from "../track-description";
import { building } from "../track-landmarks";

/**
 * Half the front stretch turns 20 degrees and each corner 80, so 2 x 20 + 4 x 80 closes the lap at
 * 360.
 */
export default {
  id: 17,
  alsoIds: [288],
  name: "Lanier",
  lapM: 604,
  widthM: 14,
  headingDeg: 0,
  sections: oval([left(20, 200), straight(10)], left(80, 58), straight(102)),
  pitLane: [
    [-140, -8],
    [-75, -17],
    [0, -22],
    [75, -17],
    [140, -8],
  ],
  around: [
    building(20, [-90, 28], [-45, 28], [0, 28], [45, 28], [90, 28]),
    building(7, [0, -46, -40], [0, -46, 40]),
    building(7, [0, -62, -40], [0, -62, 40]),
    building(7, [0, -78, -40], [0, -78, 40]),
    building(10, [270, 25], [330, 25]),
    building(8, [130, 25], [150, 25]),
  ],
} satisfies CircuitDescription;
