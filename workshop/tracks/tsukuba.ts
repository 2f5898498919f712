/*
 * Describes one lap as a chain of straights and corners, with the pit lane and stands placed along
 * it. The corners have to bring the lap round: 597 degrees right less 236 left is 361, about one
 * full turn, so a change to one angle calls for another elsewhere.
 */
import { type CircuitDescription, left, right, straight } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

export default {
  id: 324,
  alsoIds: [325],
  name: "Tsukuba",
  lapM: 2045,
  widthM: 11,
  headingDeg: 180,
  sections: [
    straight(230),
    right(173, 36, 1, "First Corner"),
    straight(63),
    right(18, 70, 2, "S Curve"),
    straight(54),
    left(19, 70, 3, "S Curve"),
    straight(97),
    left(171, 19, 4, "First Hairpin"),
    straight(139),
    right(66, 35, 5, "Dunlop Corner"),
    straight(36),
    left(46, 80, 6, "80R"),
    straight(80),
    right(172, 26, 7, "Second Hairpin"),
    straight(476, "Back Straight"),
    right(168, 100, 8, "Final Corner"),
    straight(179),
  ],
  pitLane: [[-230, -7], ...beside(-150, 130, -18), [190, -7]],
  around: [
    ...paddock(-110, 90, -37),
    grandstand(1690, 1746, -62),
    grandstand(272, 294, -62),
    grandstand(1048, 1063, -62),
    grandstand(1175, 1315, -28),
  ],
} satisfies CircuitDescription;
