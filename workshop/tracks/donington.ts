import { type CircuitDescription, left, right, type Section, straight } from "../track-description";
import { beside, grandstand, paddock, unusedTrack } from "../track-landmarks";

/** The national layout begins with this too. */
export const toStarkeys: Section[] = [
  straight(272),
  right(133, 72, 1, "Redgate"),
  straight(118),
  left(25, 260, 2, "Hollywood"),
  straight(71),
  left(40, 330, 3, "Craner Curves"),
  straight(46),
  right(103, 50, 4, "Old Hairpin"),
  straight(111),
  right(19, 500, 5, "Starkey's Bridge"),
  straight(80),
  left(26, 330, 6, "Schwantz Curve"),
  straight(166),
  right(80, 52, 7, "McLeans"),
  straight(404),
  right(65, 70, 8, "Coppice"),
  straight(85),
  right(15, 85),
  straight(250, "Starkey's Straight"),
];

/** The start line and what stands beside it are the same for every layout. */
export const start = {
  pitLane: [[-210, 7], ...beside(-150, 150, 18), [220, 7]],
  around: [...paddock(-120, 120, 37), grandstand(-140, 60, -28)],
} satisfies Partial<CircuitDescription>;

export default {
  id: 233,
  name: "Donington Park",
  lapM: 4020,
  widthM: 11,
  headingDeg: 181,
  sections: [
    ...toStarkeys,
    left(51, 22, 9, "Fogarty Esses"),
    straight(34),
    right(48, 22, 10, "Fogarty Esses"),
    straight(491),
    right(180, 23, 11, "Melbourne Hairpin"),
    straight(353),
    left(142, 23, 12, "Goddards"),
    straight(286, "Wheatcroft Straight"),
  ],
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(332, 380, -62),
    grandstand(1045, 1080, -62),
    grandstand(3281, 3297, -62),
    grandstand(1800, 1827, -62),
    grandstand(2631, 2691, 62),
    unusedTrack(10, [0, 77, -457], [0, 50, -417], [0, 22, -377], [0, 8, -293]),
  ],
} satisfies CircuitDescription;
