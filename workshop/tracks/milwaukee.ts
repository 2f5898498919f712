/*
 * Describes a left-hand oval with two straights of equal length, the pit lane on its inner side,
 * and a smaller oval and a lake within.
 */
import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, lake, ovalWithin } from "../track-landmarks";

/**
 * The front straight is given by its half, 193 of 386 m. The second corner runs from about 402 to
 * 611 m, so the pit lane ends inside it at 560.
 */
export default {
  id: 94,
  name: "Milwaukee",
  lapM: 1609,
  widthM: 15,
  land: "city",
  headingDeg: 0,
  sections: oval([straight(193)], left(90, 133), straight(386)),
  pitLane: [[-360, -9], [-230, -22], [220, -22], ...alongside(350, 500, -13), [560, -9]],
  around: [
    building(8, [0, -38, -150], [0, -38, 150]),
    building(8, [0, -54, -100], [0, -54, 100]),
    building(20, [-200, 30], [190, 30]),
    building(12, [270, 28], [330, 28], [390, 28]),
    // The small oval and road course within.
    ovalWithin(260, 75, 195),
    lake([0, -120, -60], [0, -120, 40], [0, -155, 30], [0, -155, -50]),
    building(9, [0, -235, -70], [0, -235, -30]),
    building(9, [0, -235, 0], [0, -235, 40]),
  ],
} satisfies CircuitDescription;
