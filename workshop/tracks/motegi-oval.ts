import { type CircuitDescription, left, straight } from "../track-description";
import { beside, building, infield } from "../track-landmarks";

export default {
  id: 198,
  name: "Motegi Oval",
  lapM: 2493,
  widthM: 15,
  land: "forest",
  headingDeg: 0,
  sections: [straight(290), left(176, 185, 1), straight(600), left(184, 215, 2), straight(290)],
  pitLane: [[-420, -8], ...beside(-270, 270, -24), [430, -8]],
  around: [
    ...infield(-120, 120, 60),
    building(24, [-260, 36], [260, 36]),
    building(14, [340, 40], [400, 40]),
  ],
} satisfies CircuitDescription;
