/*
 * The lap with both chicanes; uphillChicane ends in a bend, so the straight between them is added
 * here.
 */
import { type CircuitDescription, inLapOrder, straight } from "../track-description";
import { downhill, place, toUphill, uphillChicane, westBendChicane } from "./lime-rock";

export default {
  id: 354,
  name: "Lime Rock with chicanes",
  ...place,
  sections: inLapOrder(toUphill, uphillChicane, [straight(130)], westBendChicane, downhill),
} satisfies CircuitDescription;
