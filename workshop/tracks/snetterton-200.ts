import { type CircuitDescription, inLapOrder, right, straight } from "../track-description";
import { grandstand, road } from "../track-landmarks";
import { bentleyStraight, start } from "./snetterton";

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
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(294, 345, -62),
    grandstand(1632, 1702, 62),
    grandstand(2693, 2713, 62),
    road(14, [0, 496, 496], [0, 477, -286], [0, 534, -1097]),
  ],
} satisfies CircuitDescription;
