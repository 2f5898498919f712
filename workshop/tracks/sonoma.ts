import { type CircuitDescription, left, right, straight } from "../track-description";
import { beside, bridge, grandstand, paddock, unusedTrack } from "../track-landmarks";

/** The start line and what stands beside it are the same for every layout. */
export const start = {
  pitLane: [[-290, 7], ...beside(-230, 170, 20), [260, 7]],
  around: [...paddock(-190, 110, 40), grandstand(-200, 120, -30), bridge(6, [-40, -14], [-40, 14])],
} satisfies Partial<CircuitDescription>;

export default {
  id: 98,
  name: "Sonoma",
  lapM: 4072,
  widthM: 12,
  land: "dry",
  headingDeg: 230,
  sections: [
    straight(218),
    left(32, 160, 1),
    straight(261),
    right(124, 36, 2),
    straight(136),
    left(47, 52, 3),
    straight(68),
    right(69, 52),
    straight(166),
    right(108, 48, 4),
    straight(203),
    left(28, 211, 5),
    straight(70),
    left(166, 83, 6, "Carousel"),
    straight(583),
    right(101, 25, 7),
    straight(48),
    right(89, 30),
    straight(243),
    left(47, 95, 8),
    straight(50),
    right(56, 85),
    straight(71),
    left(46, 115, 9),
    straight(90),
    right(51, 136, 10),
    straight(336),
    right(127, 18, 11),
    straight(105),
    left(5, 500, 12),
    straight(168),
  ],
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(590, 630, -46),
    grandstand(2430, 2500, -50),
    grandstand(3730, 3745, -44),
    // The drag strip runs on beyond the hairpin.
    unusedTrack(14, [2410, 0], [2410, 0, 260]),
  ],
} satisfies CircuitDescription;
