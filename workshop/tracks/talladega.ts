import { type CircuitDescription, left, straight } from "../track-description";
import { alongside, building, grandstand, infield, unusedTrack } from "../track-landmarks";

export default {
  id: 116,
  name: "Talladega",
  lapM: 4281,
  widthM: 16,
  headingDeg: 344,
  sections: [
    // The line lies far down the front straight, towards the first corner.
    straight(260),
    left(82, 335, 1),
    left(82, 335, 2),
    straight(1130, "Alabama Gang Superstretch"),
    left(82, 335, 3),
    left(82, 335, 4),
    straight(510),
    left(32, 420),
    straight(200),
  ],
  pitLane: [
    [-1080, -8],
    [-920, -24],
    [-560, -28],
    [-320, -52],
    [-80, -28],
    [220, -24],
    ...alongside(500, 900, -12),
    [1100, -8],
  ],
  around: [
    ...infield(-140, 140, 100, -320),
    building(24, [-880, 36], [-640, 36], [-440, 38], [-320, 38], [-200, 38], [0, 36], [240, 36]),
    grandstand(1600, 2100, 30),
    unusedTrack(10, [-320, -110, -360], [-320, -330, -420], [-320, -330, 420], [-320, -110, 360]),
  ],
} satisfies CircuitDescription;
