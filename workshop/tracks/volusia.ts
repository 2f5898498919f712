/*
 * Describes an oval by a few pieces which `oval` makes into a lap, and sets the pit lane and
 * surroundings beside it.
 */
import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, lake, yard } from "../track-landmarks";

/**
 * The yard's corners share 402, about half of the 805 m lap, and differ in their other two
 * numbers, so a new lap length means moving that anchor too.
 */
export default {
  id: 279,
  name: "Volusia",
  lapM: 805,
  widthM: 20,
  headingDeg: 0,
  sections: oval([left(10, 350), straight(45)], left(85, 78), straight(140)),
  pitLane: [[320, 10], [350, 26], ...alongside(380, 440, 30), [490, 10]],
  around: [
    building(20, [-110, 32], [-50, 32], [50, 32], [110, 32]),
    building(7, [0, -50, -40], [0, -50, 0]),
    building(7, [0, -75, 10], [0, -75, 50]),
    building(7, [0, -100, -30], [0, -100, 0]),
    building(10, [160, 28], [190, 28]),
    building(10, [-190, 28], [-160, 28]),
    lake([0, -90, 20], [0, -90, 60], [0, -120, 55], [0, -120, 25]),
    yard([402, 44, -110], [402, 44, 110], [402, 130, 110], [402, 130, -110]),
  ],
} satisfies CircuitDescription;
