import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield, lake, ovalWithin, unusedTrack } from "../track-landmarks";

export default {
  id: 357,
  alsoIds: [121],
  name: "Texas",
  lapM: 2414,
  widthM: 18,
  headingDeg: 0,
  sections: oval(
    [straight(95), left(25, 200), straight(160)],
    left(77.5, 262),
    straight(405),
    left(77.5, 240),
  ),
  pitLane: [
    [-500, -10],
    [-350, -26],
    [-170, -56],
    [0, -70],
    [170, -56],
    [350, -26],
    ...alongside(500, 740, -16),
    [800, -10],
  ],
  around: [
    ...infield(-150, 150, 114),
    building(26, [-400, 36], [-190, 36], [-95, 36], [95, 36], [190, 36], [400, 36]),
    building(18, [1060, 32], [1340, 32]),
    ovalWithin(140, 18, 50),
    unusedTrack(
      11,
      [320, -10],
      [0, -180, 240],
      [0, -300, 280],
      [0, -330, 180],
      [0, -290, 60],
      [0, -350, -120],
    ),
    lake([0, -360, -260], [0, -330, -190], [0, -290, -230], [0, -310, -290]),
  ],
} satisfies CircuitDescription;
