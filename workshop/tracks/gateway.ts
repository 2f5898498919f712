import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, grandstand, infield, unusedTrack } from "../track-landmarks";

export default {
  id: 237,
  name: "Gateway",
  lapM: 2012,
  widthM: 16,
  headingDeg: 0,
  sections: oval([straight(295)], left(86.3, 112), straight(595), left(93.7, 150)),
  pitLane: [[-520, -9], [-380, -22], [260, -22], ...alongside(380, 540, -13), [600, -9]],
  around: [
    ...infield(-90, 150, 58),
    grandstand(760, 860, 28),
    building(22, [-290, 32], [290, 32]),
    // The drag strip behind the back straight, and the infield's road course.
    unusedTrack(16, [920, 70, -420], [920, 70, 520]),
    unusedTrack(
      10,
      [-300, -9],
      [0, -80, -200],
      [0, -190, -160],
      [0, -230, -280],
      [0, -170, -370],
      [-420, -9],
    ),
  ],
} satisfies CircuitDescription;
