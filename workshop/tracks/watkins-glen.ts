/*
 * Describes the full course and exports its chicane for the short layout. The chicane's turns
 * cancel out, 56 - 55 - 58 + 57 = 0, so it leaves the road's direction as it was and can be put
 * into a straight. It carries corner number 5, so a layout that uses it has to go on with 6.
 */
import { type CircuitDescription, left, right, type Section, straight } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

/** The short layout takes this chicane too. */
export const innerLoop: Section[] = [
  right(56, 24, 5, "Inner Loop"),
  straight(11),
  left(55, 26),
  straight(17),
  left(58, 26),
  straight(8),
  right(57, 30),
  straight(34),
];

/**
 * Without the chicane, rights of 748 degrees less lefts of 388 make one full turn of 360.
 */
export default {
  id: 434,
  alsoIds: [107],
  name: "Watkins Glen",
  lapM: 5552,
  widthM: 12,
  land: "forest",
  headingDeg: 274,
  sections: [
    straight(321),
    right(96, 34, 1, "The Ninety"),
    straight(237),
    right(72, 176, 2, "Esses"),
    straight(69),
    left(43, 190, 3, "Esses"),
    straight(60),
    right(49, 331, 4, "Esses"),
    straight(638),
    ...innerLoop,
    right(142, 121, 6, "Outer Loop"),
    straight(248),
    left(143, 78, 7),
    straight(310),
    right(178, 67, 8, "The Toe"),
    straight(552),
    right(120, 54, 9, "The Heel"),
    straight(217),
    left(128, 62, 10),
    straight(278),
    left(74, 92, 11),
    straight(200),
    right(91, 79, 12),
    straight(358),
  ],
  pitLane: [[-340, 7], ...beside(-260, 230, 20), [310, 7]],
  around: [...paddock(-220, 160, 42), grandstand(-240, 240, -30)],
} satisfies CircuitDescription;
