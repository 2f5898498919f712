import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, infield } from "../track-landmarks";

export default {
  id: 400,
  name: "Nashville Superspeedway",
  lapM: 2145,
  widthM: 16,
  headingDeg: 0,
  sections: oval([left(13, 650), straight(165)], left(83.5, 172), straight(530)),
  pitLane: [[-470, -9], [-340, -24], [0, -34], [340, -24], ...alongside(480, 700, -13), [760, -9]],
  around: [
    ...infield(-130, 130, 78),
    building(22, [-330, 34], [-170, 34], [0, 34], [170, 34], [330, 34]),
    building(10, [0, -240, -60], [0, -240, 60]),
  ],
} satisfies CircuitDescription;
