import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield, lake } from "../track-landmarks";

export default {
  id: 115,
  name: "Darlington",
  lapM: 2198,
  widthM: 16,
  headingDeg: 0,
  // The second end had to be tighter: a minnow pond lay in the way.
  sections: oval([straight(188)], left(94.5, 246), straight(375), left(85.5, 214)),
  pitLane: [[-400, -9], [-260, -24], [230, -24], ...alongside(380, 640, -13), [700, -9]],
  around: [
    ...infield(-110, 130, 62),
    building(22, [-200, 32], [200, 32]),
    building(16, [1030, 30], [1290, 30]),
    building(16, [-420, 30], [-360, 30], [-300, 30]),
    lake([-520, 90, -20], [-520, 90, 50], [-520, 130, 60], [-520, 140, -10]),
  ],
} satisfies CircuitDescription;
