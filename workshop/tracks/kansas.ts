import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield, lake, unusedTrack } from "../track-landmarks";

export default {
  id: 214,
  name: "Kansas",
  lapM: 2414,
  widthM: 17,
  headingDeg: 0,
  sections: oval([left(18, 290), straight(235)], left(81, 215), straight(530)),
  pitLane: [
    [-500, -9],
    [-360, -24],
    [-170, -34],
    [0, -54],
    [170, -34],
    [360, -24],
    ...alongside(560, 840, -13),
    [900, -9],
  ],
  around: [
    ...infield(-120, 120, 98),
    building(16, [420, 32], [480, 32], [540, 32]),
    building(24, [-380, 34], [-200, 34], [-95, 34], [0, 34], [95, 34], [200, 34], [380, 34]),
    lake([0, -390, -60], [0, -380, 110], [0, -330, 130], [0, -320, -40]),
    unusedTrack(
      11,
      [-330, -9],
      [0, -170, -250],
      [0, -290, -250],
      [0, -280, -60],
      [0, -230, 30],
      [0, -260, 250],
      [330, -9],
    ),
  ],
} satisfies CircuitDescription;
