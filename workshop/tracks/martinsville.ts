import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, road } from "../track-landmarks";

export default {
  id: 33,
  name: "Martinsville",
  lapM: 847,
  widthM: 14,
  headingDeg: 0,
  sections: oval([straight(122)], left(90, 57), straight(244)),
  // The pit lane begins on the back straight and goes round the corner.
  pitLane: [[-368, -8], ...alongside(-322, 322, -17), [368, -8]],
  around: [
    building(9, [0, -42, -90], [0, -42, 90]),
    building(9, [0, -58, -90], [0, -58, 90]),
    building(9, [0, -74, -90], [0, -74, 90]),
    building(20, [-122, 26], [122, 26]),
    building(20, [140, 26], [175, 26], [211, 26], [247, 26], [282, 26]),
    building(18, [565, 26], [600, 26], [636, 26], [670, 26], [705, 26]),
    // A railway runs behind the back straight.
    road(5, [424, 34, -300], [424, 34, 300]),
  ],
} satisfies CircuitDescription;
