/*
 * Describes the lap without chicanes, with the pit lane and the surroundings of the start taken
 * from monza.ts.
 */
import { type CircuitDescription, left, right, straight } from "../track-description";
import { oldOval, start } from "./monza";

/**
 * The start line cuts the Rettifilo Tribune into 778 and 497 m, so its name stands first and last.
 * The Parabolica widens over three arcs, 106 + 61 + 12 = 179 degrees, and the tightest alone has
 * the number.
 */
export default {
  id: 242,
  alsoIds: [244],
  name: "Monza without chicanes",
  lapM: 5633,
  widthM: 14,
  land: "forest",
  headingDeg: 275,
  sections: [
    straight(778, "Rettifilo Tribune"),
    right(78, 301, 1, "Curva Grande"),
    straight(149),
    left(11, 2429),
    straight(138),
    right(103, 74, 2, "Lesmo"),
    straight(233),
    right(67, 35, 3, "Lesmo"),
    straight(309),
    left(12, 601),
    straight(477, "Serraglio"),
    left(43, 486, 4, "Vialone"),
    straight(886, "Rettifilo Centro"),
    right(106, 81, 5, "Parabolica"),
    right(61, 178),
    right(12, 1300),
    straight(497, "Rettifilo Tribune"),
  ],
  pitLane: start.pitLane,
  around: [...start.around, oldOval],
} satisfies CircuitDescription;
