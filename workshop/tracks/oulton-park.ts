import { type CircuitDescription, left, right, type Section, straight } from "../track-description";
import { beside, grandstand, lake, paddock } from "../track-landmarks";

/** All layouts begin with this and end with the next. */
export const avenue: Section[] = [
  straight(242),
  right(91, 55, 1, "Old Hall"),
  straight(202, "The Avenue"),
  left(7, 300, 2, "Dentons"),
];

export const fromDruids: Section[] = [
  right(51, 80, 14, "Druids"),
  straight(100),
  right(40, 80, 15, "Druids"),
  straight(357),
  right(42, 50, 16, "Lodge"),
  straight(211),
  right(48, 200, 17, "Deer Leap"),
  straight(177),
];

/** The start line and what stands beside it are the same for every layout. */
export const start = {
  pitLane: [[-190, 7], ...beside(-120, 130, 16), [200, 7]],
  around: [...paddock(-110, 110, 35), grandstand(-60, 60, -26)],
} satisfies Partial<CircuitDescription>;

export default {
  id: 180,
  alsoIds: [183, 184, 185],
  name: "Oulton Park",
  lapM: 4332,
  widthM: 10,
  headingDeg: 148,
  sections: [
    ...avenue,
    straight(160),
    left(92, 70, 3, "Cascades"),
    straight(342, "Lakeside"),
    left(44, 110, 4, "Island Bend"),
    straight(252),
    right(172, 29, 5, "Shell Oils Corner"),
    straight(203),
    right(47, 30, 6, "Brittens"),
    straight(12),
    left(59, 25, 7, "Brittens"),
    straight(26),
    right(19, 30, 8, "Brittens"),
    straight(185),
    right(50, 30, 9, "Hislops"),
    straight(20),
    left(54, 25, 10, "Hislops"),
    straight(27),
    right(14, 30, 11, "Hislops"),
    straight(156),
    right(57, 70, 12, "Knickerbrook"),
    straight(287, "Clay Hill"),
    left(21, 300, 13, "Water Tower"),
    straight(334),
    ...fromDruids,
  ],
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(270, 302, -62),
    grandstand(1552, 1571, -62),
    grandstand(3743, 3774, -62),
    grandstand(2372, 2404, -62),
    lake(
      [0, 653, 418],
      [0, 569, 419],
      [0, 535, 571],
      [0, 553, 682],
      [0, 607, 674],
      [0, 685, 593],
      [0, 709, 487],
    ),
  ],
} satisfies CircuitDescription;
