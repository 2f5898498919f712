import { type CircuitDescription, inLapOrder, right, straight } from "../track-description";
import { beside, grandstand, paddock, road } from "../track-landmarks";
import { bentleyStraight } from "./snetterton";

export default {
  id: 298,
  name: "Snetterton 200",
  lapM: 3219,
  widthM: 12,
  headingDeg: 142,
  sections: inLapOrder(
    [
      straight(260),
      right(86, 80, 1, "Riches"),
      straight(206),
      right(73, 60, 2, "Sear"),
      straight(86),
      right(21, 150, 3, "Williams"),
    ],
    bentleyStraight,
  ),
  pitLane: [[-260, 7], ...beside(-180, 170, 18), [240, 7]],
  around: [
    ...paddock(-130, 110, 37),
    grandstand(-130, 30, -28),
    grandstand(294, 345, -62),
    grandstand(1632, 1702, 62),
    grandstand(2693, 2713, 62),
    road(14, [0, 496, 496], [0, 477, -286], [0, 534, -1097]),
  ],
} satisfies CircuitDescription;
