import { beside, building, lake } from "../beside-the-track";
import { type CircuitDescription, left, oval, straight } from "../description";

export default {
  id: 16,
  alsoIds: [275],
  name: "USA International Speedway",
  lapM: 1207,
  widthM: 16,
  headingDeg: 0,
  sections: oval([straight(108)], left(90, 123), straight(217)),
  pitLane: [[-250, -8], ...beside(-130, 130, -22), [250, -8]],
  around: [
    building(20, [-120, 30], [120, 30]),
    building(8, [0, -48, -70], [0, -48, 70]),
    building(8, [0, -66, -70], [0, -66, 70]),
    building(8, [0, -84, -70], [0, -84, 70]),
    building(10, [170, 27], [210, 27]),
    building(10, [540, 27], [660, 27]),
    lake([0, -150, -90], [0, -150, 60], [0, -190, 50], [0, -190, -80]),
  ],
} satisfies CircuitDescription;
