/*
 * Describes a left-hand oval with the pit lane on its inner side and small ovals within.
 */
import { type CircuitDescription, left, oval, straight } from "../track-description";
import { beside, building, ovalWithin } from "../track-landmarks";

/**
 * Half the front straight, one corner and the back straight are enough: 2 x 72 + 4 x 86 + 145
 * comes to about 633 m, close to lapM.
 */
export default {
  id: 201,
  name: "Langley",
  lapM: 636,
  widthM: 15,
  headingDeg: 0,
  sections: oval([straight(72)], left(90, 55), straight(145)),
  pitLane: [[-140, -8], ...beside(-80, 80, -17), [140, -8]],
  around: [
    building(18, [-90, 27], [90, 27]),
    building(10, [240, 25], [330, 25]),
    building(7, [0, -88, -50], [0, -88, -10]),
    building(7, [0, -88, 10], [0, -88, 50]),
    building(7, [115, 25], [135, 25]),
    building(7, [-135, 25], [-115, 25]),
    // The small ovals within.
    ovalWithin(110, 32, 74),
  ],
} satisfies CircuitDescription;
