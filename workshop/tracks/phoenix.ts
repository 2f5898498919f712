import { type CircuitDescription, left, straight } from "../track-description";
import { alongside, building, infield } from "../track-landmarks";

export default {
  id: 418,
  alsoIds: [419],
  name: "Phoenix",
  lapM: 1609,
  widthM: 17,
  land: "dry",
  headingDeg: 27,
  sections: [
    straight(65),
    left(27, 130, undefined, "Dogleg"),
    straight(205),
    left(90, 140, 1),
    left(90, 140, 2),
    straight(359),
    left(76.5, 124, 3),
    left(76.5, 124, 4),
    straight(150),
  ],
  pitLane: [
    [-300, -9],
    [-190, -22],
    [60, -28],
    [140, -34],
    [220, -26],
    [330, -20],
    ...alongside(420, 540, -12),
    [600, -9],
  ],
  around: [
    ...infield(-60, 110, 66, 200),
    building(22, [-150, 32], [60, 32], [110, 34], [150, 32], [330, 32]),
    building(14, [870, 28], [1080, 28]),
    building(14, [470, 30], [540, 30], [610, 30]),
  ],
} satisfies CircuitDescription;
