import { type CircuitDescription, left, straight } from "../track-description";
import { alongside, building, grandstand, infield, unusedTrack } from "../track-landmarks";

export default {
  id: 277,
  alsoIds: [136],
  name: "Pocono",
  lapM: 4023,
  widthM: 18,
  land: "forest",
  headingDeg: 0,
  sections: [
    straight(470),
    left(152, 206, 1),
    straight(931, "Long Pond Straight"),
    left(88, 229, 2, "Tunnel Turn"),
    straight(543, "North Straight"),
    left(120, 244, 3),
    straight(670),
  ],
  pitLane: [[-760, -9], [-600, -26], [380, -26], ...alongside(520, 640, -12), [700, -9]],
  around: [
    ...infield(-300, 60, 70),
    building(24, [-560, 34], [380, 34]),
    building(12, [-420, -44], [240, -44]),
    unusedTrack(
      10,
      [0, -180, 240],
      [0, -250, 320],
      [0, -270, 60],
      [0, -420, -120],
      [0, -300, -240],
      [0, -190, -60],
    ),
    grandstand(1250, 1400, 34),
  ],
} satisfies CircuitDescription;
