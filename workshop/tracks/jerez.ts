import { type CircuitDescription, inLapOrder, right, straight } from "../track-description";
import { grandstand } from "../track-landmarks";
import { fromCriville, start, toSenna } from "./jerez-grand-prix";

export default {
  id: 474,
  name: "Jerez",
  lapM: 4423,
  widthM: 12,
  land: "dry",
  headingDeg: 0,
  sections: inLapOrder(
    toSenna,
    [straight(218), right(78, 50, 9, "Peluqui"), straight(199), right(83, 60, 10, "Peluqui"), straight(185)],
    fromCriville,
  ),
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(671, 695, -62),
    grandstand(2330, 2358, -62),
    grandstand(3894, 3936, -62),
    grandstand(3195, 3222, -62),
  ],
} satisfies CircuitDescription;
