/*
 * Puts this lap together from an opening and a long straight of its own and from stretches shared
 * with le-mans.ts, whose pit lane and surroundings at the start it takes over too, so a change
 * there reaches this lap as well.
 */
import { type CircuitDescription, inLapOrder, right, straight } from "../track-description";
import { grandstand, road, unusedTrack } from "../track-landmarks";
import { fromMulsanne, start, toTertreRouge } from "./le-mans";

/**
 * Grandstands are placed by metres along this lap, so they must move when a section before them
 * changes length. The first, from 525 to 622, lies along the Dunlop Curve that runs from 512 to
 * about 634.
 */
export default {
  id: 269,
  name: "Le Mans Historic",
  lapM: 13564,
  widthM: 13,
  land: "forest",
  headingDeg: 279,
  sections: inLapOrder(
    [
      straight(512),
      right(27, 260, 1, "Dunlop Curve"),
      straight(156),
      right(42, 180, 2, "Dunlop Curve"),
      straight(302),
    ],
    toTertreRouge,
    [straight(5287, "Hunaudières"), right(7, 700), straight(436)],
    fromMulsanne,
  ),
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(525, 622, -62),
    grandstand(1674, 1732, -62),
    grandstand(7596, 7630, -62),
    grandstand(9799, 9879, 62),
    grandstand(10043, 10062, -62),
    road(30, [0, -507, 703], [0, -417, -700]),
    unusedTrack(
      12,
      [0, 313, 915],
      [0, 400, 882],
      [0, 375, 775],
      [0, 264, 697],
      [0, 252, 572],
      [0, 371, 395],
      [0, 377, 221],
      [0, 242, 98],
      [0, 259, -84],
      [0, 171, -313],
      [0, 60, -330],
      [0, 18, -305],
    ),
  ],
} satisfies CircuitDescription;
