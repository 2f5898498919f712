import { type CircuitDescription, left, oval, straight } from "../track-description";
import { building, lake, yard } from "../track-landmarks";

export default {
  id: 273,
  name: "Eldora",
  lapM: 805,
  widthM: 20,
  headingDeg: 0,
  sections: oval([straight(55)], left(90, 93), straight(110)),
  pitLane: [
    [300, 10],
    [330, 30],
    [400, 40],
    [470, 30],
    [500, 10],
  ],
  around: [
    building(22, [-90, 34], [-40, 34], [40, 34], [90, 34]),
    building(16, [150, 32], [190, 32], [230, 32]),
    building(16, [-230, 32], [-190, 32], [-150, 32]),
    building(7, [0, -60, -25], [0, -60, 25]),
    building(7, [0, -110, -25], [0, -110, 5]),
    building(7, [0, -110, 15], [0, -110, 35]),
    yard([402, 55, -120], [402, 55, 120], [402, 150, 120], [402, 150, -120]),
    lake([0, -80, 50], [0, -100, 55], [0, -110, 75], [0, -85, 80]),
  ],
} satisfies CircuitDescription;
