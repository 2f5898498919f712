import { type CircuitDescription, inLapOrder, right, straight } from "../track-description";
import { grandstand, unusedTrack } from "../track-landmarks";
import { avenue, fromDruids, start } from "./oulton-park";

export default {
  id: 181,
  alsoIds: [186],
  name: "Oulton Park Fosters",
  lapM: 2672,
  widthM: 10,
  headingDeg: 148,
  sections: inLapOrder(
    avenue,
    [
      straight(148),
      right(23, 45, 3, "Fosters"),
      straight(303),
      right(66, 45, 4, "Fosters"),
      straight(415, "Clay Hill"),
    ],
    fromDruids,
  ),
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(270, 302, -62),
    grandstand(2083, 2114, -62),
    unusedTrack(
      9,
      [0, 399, 293],
      [0, 508, 302],
      [0, 527, 342],
      [0, 465, 758],
      [0, 436, 815],
      [0, 228, 959],
      [0, 222, 995],
      [0, 259, 1008],
      [0, 455, 887],
      [0, 673, 717],
      [0, 680, 667],
      [0, 830, 514],
      [0, 833, 447],
      [0, 778, 236],
    ),
  ],
} satisfies CircuitDescription;
