import { type CircuitDescription, left, right, type Section, straight } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

/** Motorcycles take this too, and then other last corners. */
export const toBackStraight: Section[] = [
  straight(312),
  left(76, 40, 1),
  straight(173),
  right(81, 82, 2),
  straight(104),
  left(67, 92, 3),
  straight(266),
  left(85, 61, 4),
  straight(216),
  right(72, 51, 5),
  straight(163),
  right(70, 45, 6),
  straight(104),
  left(98, 51, 7),
  straight(130),
  right(57, 40, 8),
  straight(52),
  left(97, 40, 9),
  straight(197),
  left(73, 197, 10),
  straight(159),
  right(73, 61, 11),
  straight(98),
  left(132, 70, 12),
  straight(223),
  left(82, 51, 13),
  straight(84),
  right(69, 30, 14),
  straight(62),
  right(61, 40, 15),
];

/** The start line and what stands beside it are the same for every layout. */
export const start = {
  pitLane: [[-200, -7], ...beside(-150, 150, -18), [220, -7]],
  around: [...paddock(-120, 120, -37), grandstand(-120, 120, 30)],
} satisfies Partial<CircuitDescription>;

export default {
  id: 475,
  alsoIds: [482],
  name: "Aragón",
  lapM: 5344,
  widthM: 14,
  land: "dry",
  headingDeg: 270,
  sections: [
    ...toBackStraight,
    straight(1089),
    left(123, 24, 16),
    straight(114),
    right(39, 61, 17),
    straight(41),
    left(49, 92, 18),
    straight(260),
  ],
  pitLane: start.pitLane,
  around: [...start.around, grandstand(321, 345, 62), grandstand(3020, 3057, 62), grandstand(4775, 4797, 62)],
} satisfies CircuitDescription;
