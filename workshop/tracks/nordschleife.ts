import { forest } from "../nuerburgring";
import { type CircuitDescription, left, right, straight } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

export default {
  id: 249,
  alsoIds: [253],
  name: "Nordschleife",
  lapM: 20832,
  widthM: 10,
  land: "forest",
  headingDeg: 137,
  sections: [
    straight(157),
    right(35, 70),
    straight(410),
    right(31, 200),
    straight(130),
    left(32, 300),
    straight(140),
    ...forest,
    straight(219),
  ],
  pitLane: [[-170, 7], ...beside(-120, 60, 16), [110, 7]],
  around: [
    ...paddock(-110, 50, 35),
    grandstand(-100, 40, -26),
    grandstand(12532, 12556, 40),
    grandstand(14681, 14712, -62),
    grandstand(15494, 15526, -62),
    grandstand(9414, 9433, -62),
  ],
} satisfies CircuitDescription;
