import { type CircuitDescription, left, right, straight } from "../track-description";
import { grandstand, unusedTrack } from "../track-landmarks";
import { start, toStarkeys } from "./donington";

export default {
  id: 234,
  name: "Donington Park National",
  lapM: 3149,
  widthM: 11,
  headingDeg: 181,
  sections: [
    ...toStarkeys,
    left(33, 22, 9, "Fogarty Esses"),
    straight(45),
    right(69, 25, 10, "Fogarty Esses"),
    straight(400, "Wheatcroft Straight"),
  ],
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(323, 371, -62),
    grandstand(1023, 1058, -62),
    grandstand(1770, 1796, -62),
    grandstand(2598, 2658, 62),
    unusedTrack(
      10,
      [0, 4, -417],
      [0, -85, -303],
      [0, -173, -194],
      [0, -183, -164],
      [0, -164, -144],
      [0, -128, -168],
      [0, -25, -302],
    ),
  ],
} satisfies CircuitDescription;
