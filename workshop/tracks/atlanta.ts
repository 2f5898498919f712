import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield, ovalWithin, unusedTrack } from "../track-landmarks";

export default {
  id: 447,
  alsoIds: [53],
  name: "Atlanta",
  lapM: 2478,
  widthM: 14,
  headingDeg: 0,
  sections: oval([straight(140), left(19, 170), straight(165)], left(80.5, 213), straight(549)),
  pitLane: [
    [-520, -9],
    [-380, -24],
    [-170, -60],
    [0, -68],
    [170, -60],
    [380, -24],
    ...alongside(560, 840, -14),
    [900, -9],
  ],
  around: [
    ...infield(-110, 110, 112),
    building(22, [-400, 34], [-240, 34], [-140, 34], [140, 34], [240, 34], [400, 34]),
    building(14, [1120, 30], [1370, 30]),
    ovalWithin(140, 18, 50),
    unusedTrack(
      11,
      [-360, -9],
      [0, -130, -250],
      [0, -180, -170],
      [0, -250, -120],
      [0, -270, 60],
      [0, -220, 170],
      [0, -290, 230],
      [0, -330, 160],
      [1180, -9],
    ),
  ],
} satisfies CircuitDescription;
