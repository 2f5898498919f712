import { type CircuitDescription, left, right, straight } from "../track-description";
import classic from "./lime-rock";

export default {
  ...classic,
  id: 354,
  alsoIds: [],
  name: "Lime Rock with chicanes",
  sections: [
    // The same as far as the Uphill.
    ...classic.sections.slice(0, 11),
    right(78, 26, 5, "The Uphill"),
    straight(20),
    left(56, 30, 6, "The Uphill"),
    straight(20),
    right(37, 40, 7, "The Uphill"),
    straight(130),
    right(72, 30, 8, "West Bend"),
    straight(20),
    left(52, 30, 9, "West Bend"),
    straight(20),
    right(41, 40, 10, "West Bend"),
    straight(130),
    right(67, 114, 11, "The Downhill"),
    straight(402, "Sam Posey Straight"),
  ],
} satisfies CircuitDescription;
