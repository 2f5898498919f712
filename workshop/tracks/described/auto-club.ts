import { alongside, building, grandstand, infield, unusedTrack } from "../beside-the-track";
import { type CircuitDescription, left, oval, straight } from "../description";

export default {
  id: 225,
  name: "Auto Club Speedway",
  lapM: 3219,
  widthM: 22,
  headingDeg: 0,
  sections: oval([left(16, 850), straight(230)], left(82, 268), straight(762)),
  pitLane: [
    [-640, -11],
    [-480, -28],
    [-240, -36],
    [0, -50],
    [240, -36],
    [480, -28],
    ...alongside(660, 980, -16),
    [1040, -11],
  ],
  around: [
    ...infield(-180, 180),
    grandstand(1500, 1700, 34),
    building(26, [-500, 38], [-340, 38], [-170, 38], [0, 38], [170, 38], [340, 38], [500, 38]),
    unusedTrack(
      11,
      [-440, -11],
      [0, -170, -330],
      [0, -270, -380],
      [0, -360, -300],
      [0, -290, -200],
      [0, -380, -60],
      [0, -290, 80],
      [0, -370, 220],
      [0, -390, 380],
      [0, -230, 390],
      [460, -11],
    ),
  ],
} satisfies CircuitDescription;
