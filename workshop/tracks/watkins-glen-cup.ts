/*
 * Describes the short layout from its own sections, the chicane of the full course and the classic
 * layout's pit lane and surroundings. Those borrowed places fit because both laps begin nearly
 * alike: the farthest stand ends at 2050 m, and the chicane starts at about 2089 m.
 */
import { type CircuitDescription, left, right, straight } from "../track-description";
import { innerLoop } from "./watkins-glen";
import classic from "./watkins-glen-classic";

export default {
  id: 433,
  alsoIds: [106],
  name: "Watkins Glen Short",
  lapM: 3943,
  widthM: 12,
  land: "forest",
  headingDeg: 274,
  sections: [
    straight(385),
    right(96, 45, 1, "The Ninety"),
    straight(237),
    right(75, 155, 2, "Esses"),
    straight(68),
    left(45, 172, 3, "Esses"),
    straight(98),
    right(48, 262, 4, "Esses"),
    straight(668),
    ...innerLoop,
    right(84, 120, 6, "Outer Loop"),
    right(84, 120),
    straight(641),
    left(74, 74, 7),
    straight(215),
    right(91, 70, 8),
    straight(271),
  ],
  pitLane: classic.pitLane,
  around: classic.around,
} satisfies CircuitDescription;
