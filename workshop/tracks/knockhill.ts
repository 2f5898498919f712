import { type CircuitDescription, left, right, straight } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

export default {
  id: 423,
  name: "Knockhill",
  lapM: 2028,
  widthM: 10,
  headingDeg: 269,
  sections: [
    straight(175),
    right(85, 45, 1, "Duffus Dip"),
    straight(106),
    left(35, 60, 2, "Leslie's"),
    straight(133),
    right(103, 38, 3, "McIntyre's"),
    straight(101),
    left(48, 70, 4, "Butcher's"),
    straight(75),
    right(53, 20, 5, "Chicane"),
    straight(20),
    left(34, 20, 6, "Chicane"),
    straight(117),
    right(83, 45, 7, "Clark's"),
    straight(62),
    right(44, 60, 8, "Clark's"),
    straight(590, "Railway Straight"),
    right(109, 14, 9, "Taylor's Hairpin"),
    straight(253),
  ],
  pitLane: [[-200, 7], ...beside(-150, 90, 16), [150, 7]],
  around: [
    ...paddock(-100, 80, 35),
    grandstand(198, 219, -62),
    grandstand(1757, 1768, -62),
    grandstand(825, 833, 40),
  ],
} satisfies CircuitDescription;
