/*
 * Describes an oval by half of its front straight, one corner and the back straight, with pit lane
 * and surroundings beside it. The numbers bear this out: 2 x 118 + 236 + four quarter turns of
 * radius 53, about 333, make the 805 m lap.
 */
import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, bridge, building, river, yard } from "../track-landmarks";

export default {
  id: 274,
  name: "Williams Grove",
  lapM: 805,
  widthM: 18,
  headingDeg: 0,
  sections: oval([straight(118)], left(90, 53), straight(236)),
  pitLane: [[290, 9], [320, 24], ...alongside(350, 460, 28), [510, 9]],
  around: [
    building(20, [-110, 32], [90, 32]),
    building(12, [140, 28], [170, 28]),
    building(7, [0, -40, -60], [0, -40, -20]),
    building(7, [0, -66, 10], [0, -66, 50]),
    building(7, [0, -66, -40], [0, -66, -10]),
    building(7, [0, -40, 20], [0, -40, 50]),
    yard([402, 40, -130], [402, 40, 130], [402, 120, 130], [402, 120, -130]),
    // The creek behind the corner.
    river(14, [560, 60, -120], [600, 50], [650, 60], [700, 110]),
    bridge(5, [0, 9, -90], [0, -9, -90]),
  ],
} satisfies CircuitDescription;
