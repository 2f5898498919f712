import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield, ovalWithin } from "../track-landmarks";

export default {
  id: 162,
  name: "Dover",
  lapM: 1609,
  widthM: 16,
  headingDeg: 0,
  sections: oval([straight(164)], left(90, 152), straight(328)),
  pitLane: [[-330, -9], [-200, -24], [200, -24], ...alongside(340, 480, -13), [540, -9]],
  around: [
    ...infield(-90, 90, 60),
    building(24, [-330, 32], [-260, 32], [-164, 32], [164, 32], [260, 32], [330, 32]),
    building(20, [640, 30], [970, 30]),
    // The harness track that lies inside.
    ovalWithin(300, 200, 270),
  ],
} satisfies CircuitDescription;
