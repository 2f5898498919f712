import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, grandstand, infield, lake } from "../track-landmarks";

export default {
  id: 123,
  name: "Chicagoland",
  lapM: 2414,
  widthM: 17,
  headingDeg: 0,
  // The back straight is none: it bends all the way.
  sections: oval([left(20, 560), straight(145)], left(77, 225), left(12, 2450)),
  pitLane: [
    [-500, -9],
    [-370, -24],
    [-190, -32],
    [0, -46],
    [190, -32],
    [370, -24],
    ...alongside(560, 800, -13),
    [860, -9],
  ],
  around: [
    ...infield(-130, 130, 92),
    grandstand(1100, 1300, 30),
    building(24, [-360, 34], [-240, 34], [-120, 34], [0, 34], [120, 34], [240, 34], [360, 34]),
    lake([0, -390, -200], [0, -410, 60], [0, -340, 80], [0, -310, -180]),
  ],
} satisfies CircuitDescription;
