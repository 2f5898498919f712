import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, grandstand, infield, ovalWithin, unusedTrack } from "../track-landmarks";

export default {
  id: 339,
  alsoIds: [40],
  name: "Charlotte",
  lapM: 2414,
  widthM: 17,
  headingDeg: 0,
  sections: oval(
    [straight(110), left(17, 190), straight(130)],
    left(81.5, 242),
    straight(457),
    left(81.5, 230),
  ),
  pitLane: [
    [-460, -9],
    [-330, -24],
    [-150, -56],
    [0, -66],
    [150, -56],
    [330, -24],
    ...alongside(460, 700, -14),
    [760, -9],
  ],
  around: [
    ...infield(-130, 130, 110),
    building(24, [-340, 34], [-200, 34], [-110, 34], [110, 34], [200, 34], [340, 34]),
    building(16, [430, 32], [510, 32], [590, 32]),
    grandstand(1060, 1360, 30),
    // The oval for legends cars.
    ovalWithin(140, 18, 50),
    // The way that the road course takes through the infield.
    unusedTrack(
      11,
      [0, -46, 288],
      [0, -130, 255],
      [0, -200, 268],
      [0, -245, 240],
      [0, -260, 120],
      [0, -252, -210],
      [0, -280, -240],
      [0, -335, -235],
      [0, -358, -200],
      [0, -372, 130],
      [0, -345, 220],
      [0, -285, 310],
      [0, -300, 450],
    ),
  ],
} satisfies CircuitDescription;
