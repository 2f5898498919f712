import { alongside, building } from "../beside-the-track";
import { type CircuitDescription, left, oval, straight } from "../description";

export default {
  id: 437,
  name: "LA Coliseum",
  lapM: 402,
  widthM: 14,
  headingDeg: 0,
  sections: oval([straight(57)], left(90, 28), straight(113)),
  pitLane: [[-100, -8], ...alongside(-50, 50, -14), [100, -8]],
  around: [
    // The bowl of the Olympic stadium, with the peristyle at one end.
    building(40, [-57, 38], [57, 38]),
    building(40, [62, 38], [86, 38], [101, 38], [116, 38], [140, 38]),
    building(40, [145, 38], [258, 38]),
    building(40, [263, 38], [287, 38], [302, 38]),
    building(40, [317, 38], [341, 38]),
    building(5, [0, -29, -30], [0, -29, 30]),
  ],
} satisfies CircuitDescription;
