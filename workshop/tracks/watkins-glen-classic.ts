/*
 * Describes the layout without the inner loop, and holds the pit lane and surroundings that other
 * layouts can share. `start` feeds the default export, which adds the disused boot to it, and the
 * short layout takes both lists from that default export. An edit to either list therefore shows
 * on more than one track.
 */
import { type CircuitDescription, left, right, straight } from "../track-description";
import { beside, bridge, grandstand, paddock, unusedTrack } from "../track-landmarks";

/** What stands beside the road as far as the outer loop, where the layouts part. */
export const start = {
  pitLane: [[-330, 7], ...beside(-250, 230, 22), [370, 7]],
  around: [
    ...paddock(-230, 120, 44),
    grandstand(-240, 120, -30),
    grandstand(500, 560, -44),
    grandstand(1990, 2050, -32),
    bridge(5, [-60, -14], [-60, 14]),
    bridge(6, [1500, -14], [1500, 14]),
  ],
} satisfies Partial<CircuitDescription>;

/**
 * Rights of 479 degrees less lefts of 119 make exactly 360. The outer loop is two arcs of one
 * radius, 85 and 84 degrees, and the first alone carries the number and name.
 */
export default {
  id: 432,
  alsoIds: [109],
  name: "Watkins Glen Classic",
  lapM: 3895,
  widthM: 12,
  land: "forest",
  headingDeg: 274,
  sections: [
    straight(382),
    right(96, 45, 1, "The Ninety"),
    straight(235),
    right(75, 155, 2, "Esses"),
    straight(66),
    left(45, 172, 3, "Esses"),
    straight(96),
    right(48, 262, 4, "Esses"),
    straight(811),
    right(85, 120, 5, "Outer Loop"),
    right(84, 120),
    straight(636),
    left(74, 74, 6),
    straight(214),
    right(91, 70, 7),
    straight(269),
  ],
  pitLane: start.pitLane,
  around: [
    ...start.around,
    // The boot.
    unusedTrack(
      11,
      [0, 566, -1053],
      [0, 387, -863],
      [0, 350, -850],
      [0, 299, -863],
      [0, 268, -912],
      [0, 303, -1249],
      [0, 285, -1293],
      [0, 232, -1310],
      [0, 184, -1276],
      [0, 170, -1239],
      [0, 89, -710],
      [0, 109, -670],
      [0, 155, -664],
      [0, 370, -744],
      [0, 421, -728],
      [0, 442, -690],
      [0, 438, -660],
    ),
  ],
} satisfies CircuitDescription;
