import { type CircuitDescription, left, right, type Section, straight } from "../track-description";
import { beside, grandstand, paddock, road } from "../track-landmarks";

/** The 200 layout ends with this too. */
export const bentleyStraight: Section[] = [
  straight(940, "Bentley Straight"),
  left(64, 50, 8, "Brundle"),
  right(108, 42, 9, "Nelson"),
  straight(130),
  right(47, 70, 10, "Bomb Hole"),
  straight(171),
  right(149, 216, 11, "Coram"),
  straight(19),
  left(61, 25, 12, "Murrays"),
  straight(542, "Senna Straight"),
];

/** The start line and what stands beside it are the same for every layout. */
export const start = {
  pitLane: [[-260, 7], ...beside(-180, 170, 18), [240, 7]],
  around: [...paddock(-130, 110, 37), grandstand(-130, 30, -28)],
} satisfies Partial<CircuitDescription>;

export default {
  id: 297,
  name: "Snetterton",
  lapM: 4779,
  widthM: 12,
  headingDeg: 142,
  sections: [
    straight(291),
    right(82, 80, 1, "Riches"),
    straight(254),
    right(163, 28, 2, "Montreal"),
    straight(87),
    left(60, 60, 3, "Palmer"),
    straight(551),
    left(179, 26, 4, "Agostini"),
    straight(401),
    right(21, 60, 5, "Hamilton"),
    straight(102),
    right(101, 40, 6, "Oggies"),
    straight(21),
    right(52, 60, 7, "Williams"),
    ...bentleyStraight,
  ],
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(323, 374, -62),
    grandstand(3066, 3136, 62),
    grandstand(4211, 4231, 62),
    grandstand(1473, 1490, 62),
    road(14, [0, 536, 536], [0, 516, -309], [0, 578, -1186]),
  ],
} satisfies CircuitDescription;
