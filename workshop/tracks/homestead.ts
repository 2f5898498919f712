import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield, lake, unusedTrack } from "../track-landmarks";

export default {
  id: 20,
  alsoIds: [362],
  name: "Homestead-Miami",
  lapM: 2414,
  widthM: 18,
  headingDeg: 0,
  sections: oval([straight(268)], left(90, 213), straight(536)),
  pitLane: [[-480, -9], [-340, -26], [330, -26], ...alongside(500, 740, -14), [800, -9]],
  around: [
    ...infield(-200, 120, 66),
    building(14, [340, 30], [390, 30], [440, 30]),
    building(24, [-280, 34], [280, 34]),
    // The lake behind the back straight gave the ground that the place stands on.
    lake([1200, 60, -330], [1200, 60, 330], [1200, 210, 350], [1200, 230, -350]),
    lake([0, -250, -240], [0, -330, -200], [0, -340, 40], [0, -260, 60]),
    unusedTrack(11, [250, -9], [0, -130, 220], [0, -230, 300], [0, -340, 260], [0, -370, 100], [1400, -9]),
  ],
} satisfies CircuitDescription;
