import { type CircuitDescription, left, straight } from "../track-description";
import { alongside, building, yard } from "../track-landmarks";

export default {
  id: 305,
  name: "Knoxville",
  lapM: 805,
  widthM: 20,
  headingDeg: 0,
  // Its ends are so wide that each corner stands alone.
  sections: [
    straight(93),
    left(90, 52, 1),
    straight(44),
    left(90, 52, 2),
    straight(187),
    left(90, 52, 3),
    straight(44),
    left(90, 52, 4),
    straight(93),
  ],
  pitLane: [[310, 10], [340, 26], ...alongside(380, 460, 30), [500, 10]],
  around: [
    building(26, [-100, 34], [100, 34]),
    building(20, [360, 52], [440, 52]),
    building(7, [0, -45, -40], [0, -45, 0]),
    building(7, [0, -70, -60], [0, -70, -20]),
    building(7, [0, -95, 10], [0, -95, 50]),
    building(12, [190, 30], [210, 30]),
    yard([402, 66, -110], [402, 66, 130], [402, 150, 130], [402, 150, -110]),
  ],
} satisfies CircuitDescription;
