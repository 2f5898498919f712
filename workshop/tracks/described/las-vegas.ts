import { alongside, building, infield, unusedTrack } from "../beside-the-track";
import { type CircuitDescription, left, oval, straight } from "../description";

export default {
  id: 103,
  name: "Las Vegas",
  lapM: 2414,
  widthM: 17,
  headingDeg: 0,
  sections: oval([left(22, 480), straight(155)], left(79, 226), straight(479)),
  pitLane: [
    [-500, -9],
    [-370, -24],
    [-180, -36],
    [0, -52],
    [180, -36],
    [370, -24],
    ...alongside(560, 800, -13),
    [860, -9],
  ],
  around: [
    ...infield(-90, 90),
    // The garages that fans look into from above.
    building(16, [0, -100, -190], [0, -190, -130]),
    building(16, [0, -100, 190], [0, -190, 130]),
    building(26, [-400, 36], [-260, 36], [-130, 36], [0, 36], [130, 36], [260, 36], [400, 36]),
    unusedTrack(
      11,
      [-320, -9],
      [0, -150, -270],
      [0, -300, -300],
      [0, -370, -160],
      [0, -300, -40],
      [0, -370, 100],
      [0, -330, 270],
      [0, -190, 280],
      [330, -9],
    ),
  ],
} satisfies CircuitDescription;
