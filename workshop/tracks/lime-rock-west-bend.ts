/*
 * The lap with a chicane at West Bend only; `uphill` brings the straight that leads there.
 */
import { type CircuitDescription, inLapOrder } from "../track-description";
import { downhill, place, toUphill, uphill, westBendChicane } from "./lime-rock";

export default {
  id: 355,
  name: "Lime Rock with West Bend chicane",
  ...place,
  sections: inLapOrder(toUphill, uphill, westBendChicane, downhill),
} satisfies CircuitDescription;
