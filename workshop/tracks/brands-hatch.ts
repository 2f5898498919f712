import { type CircuitDescription, left, right, type Section, straight } from "../track-description";
import { beside, grandstand, paddock, unusedTrack } from "../track-landmarks";

/** The Indy layout begins with this too. */
export const toCooper: Section[] = [
  straight(230),
  right(93, 52, 1, "Paddock Hill Bend"),
  straight(40),
  left(15, 300),
  straight(128),
  right(183, 27, 2, "Druids"),
  straight(97),
  left(88, 45, 3, "Graham Hill Bend"),
  straight(222, "Cooper Straight"),
];

export default {
  id: 145,
  name: "Brands Hatch",
  lapM: 3703,
  widthM: 11,
  land: "forest",
  headingDeg: 5,
  sections: [
    ...toCooper,
    left(47, 85, 4, "Surtees"),
    straight(294, "Pilgrim's Drop"),
    right(9, 600),
    straight(347),
    right(74, 80, 5, "Hawthorn"),
    straight(312, "Derek Minter Straight"),
    right(86, 60, 6, "Westfield"),
    straight(308),
    right(79, 70, 7, "Sheene Curve"),
    straight(256),
    left(93, 50, 8, "Stirlings"),
    straight(152),
    right(56, 90, 9, "Clearways"),
    straight(125),
    right(23, 400),
    straight(85, "Brabham Straight"),
  ],
  pitLane: [[-310, 7], ...beside(-220, 170, 16), [240, 7]],
  around: [
    ...paddock(-60, 120, 40),
    grandstand(-60, 60, -30),
    grandstand(252, 293, -62),
    grandstand(596, 614, -62),
    grandstand(3263, 3316, -62),
    grandstand(860, 990, -34),
    unusedTrack(10, [0, 207, -58], [0, 258, -118], [0, 290, -205], [0, 260, -327], [0, 171, -394]),
  ],
} satisfies CircuitDescription;
