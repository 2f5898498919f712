import { type CircuitDescription, left, right, straight } from "../track-description";
import classic from "./lime-rock";

export default {
  ...classic,
  id: 353,
  alsoIds: [],
  name: "Lime Rock Grand Prix",
  sections: [
    // The same as far as the Uphill.
    ...classic.sections.slice(0, 11),
    right(78, 26, 5, "The Uphill"),
    straight(20),
    left(56, 30, 6, "The Uphill"),
    straight(20),
    right(37, 40, 7, "The Uphill"),
    straight(160),
    right(61, 95, 8, "West Bend"),
    straight(162),
    right(67, 114, 9, "The Downhill"),
    straight(402, "Sam Posey Straight"),
  ],
} satisfies CircuitDescription;
