/*
 * The lap with a chicane at the Uphill only; 160 m of straight replace the 220 that end `uphill`.
 */
import { type CircuitDescription, inLapOrder, straight } from "../track-description";
import { downhill, place, toUphill, uphillChicane, westBend } from "./lime-rock";

export default {
  id: 353,
  name: "Lime Rock Grand Prix",
  ...place,
  sections: inLapOrder(toUphill, uphillChicane, [straight(160)], westBend, downhill),
} satisfies CircuitDescription;
