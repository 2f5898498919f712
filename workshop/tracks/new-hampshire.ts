import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield, unusedTrack } from "../track-landmarks";

export default {
  id: 131,
  name: "New Hampshire",
  lapM: 1609,
  widthM: 16,
  land: "forest",
  headingDeg: 0,
  sections: oval([straight(228)], left(90, 111), straight(457)),
  pitLane: [[-370, -9], [-240, -22], [240, -22], ...alongside(370, 500, -13), [560, -9]],
  around: [
    ...infield(-130, 110, 56),
    building(22, [-240, 32], [240, 32]),
    building(14, [300, 30], [350, 30], [400, 30]),
    // The road course leaves the oval behind both ends.
    unusedTrack(11, [230, 8], [0, 10, 350], [0, -90, 400], [0, -190, 380], [0, -250, 290], [570, 8]),
    unusedTrack(11, [1030, 8], [0, -300, -300], [0, -330, -400], [0, -220, -430], [0, -80, -390], [1380, 8]),
  ],
} satisfies CircuitDescription;
