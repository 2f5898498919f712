import { type CircuitDescription, inLapOrder, left, right, straight } from "../track-description";
import { grandstand, lake } from "../track-landmarks";
import { avenue, fromDruids, start } from "./oulton-park";

export default {
  id: 182,
  alsoIds: [187],
  name: "Oulton Park Island",
  lapM: 3637,
  widthM: 10,
  headingDeg: 148,
  sections: inLapOrder(
    avenue,
    [
      straight(156),
      left(92, 70, 3, "Cascades"),
      straight(378, "Lakeside"),
      right(130, 37, 4, "Island Hairpin"),
      straight(144),
      right(54, 30, 5, "Hislops"),
      straight(18),
      left(54, 25),
      straight(27),
      right(14, 30),
      straight(153),
      right(57, 70, 6, "Knickerbrook"),
      straight(281, "Clay Hill"),
      left(21, 300),
      straight(327),
    ],
    fromDruids,
  ),
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(265, 298, -62),
    grandstand(1235, 1257, -62),
    grandstand(3058, 3089, -62),
    grandstand(1709, 1740, -62),
    lake(
      [0, 642, 412],
      [0, 560, 413],
      [0, 526, 561],
      [0, 544, 671],
      [0, 597, 664],
      [0, 674, 583],
      [0, 698, 479],
    ),
  ],
} satisfies CircuitDescription;
