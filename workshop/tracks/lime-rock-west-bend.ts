import { type CircuitDescription, left, right, straight } from "../track-description";
import classic from "./lime-rock";

export default {
  ...classic,
  id: 355,
  alsoIds: [],
  name: "Lime Rock with West Bend chicane",
  sections: [
    // The same as far as West Bend.
    ...classic.sections.slice(0, 13),
    right(72, 30, 6, "West Bend"),
    straight(20),
    left(52, 30, 7, "West Bend"),
    straight(20),
    right(41, 40, 8, "West Bend"),
    straight(130),
    right(67, 114, 9, "The Downhill"),
    straight(402, "Sam Posey Straight"),
  ],
} satisfies CircuitDescription;
