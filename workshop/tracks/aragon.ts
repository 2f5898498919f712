import { type CircuitDescription, left, straight } from "../track-description";
import { grandstand } from "../track-landmarks";
import { start, toBackStraight } from "./aragon-grand-prix";

export default {
  id: 478,
  name: "Aragón",
  lapM: 5077,
  widthM: 14,
  land: "dry",
  headingDeg: 270,
  sections: [
    ...toBackStraight,
    straight(927),
    left(60, 69, 16),
    straight(41),
    left(76, 132, 17),
    straight(257),
  ],
  pitLane: start.pitLane,
  around: [...start.around, grandstand(315, 338, 62), grandstand(2959, 2996, 62), grandstand(4524, 4566, 62)],
} satisfies CircuitDescription;
