import { type CircuitDescription, left, oval, type Surrounding, straight } from "../track-description";
import { alongside, building, grandstand, infield, lake, unusedTrack } from "../track-landmarks";

/** The road course goes through it. */
export const inside: Surrounding[] = [
  ...infield(-150, 150, 100),
  // Lake Lloyd, dug for the sand of the banking.
  lake([0, -450, -330], [0, -470, 330], [0, -650, 350], [0, -640, -340]),
];

export default {
  id: 191,
  alsoIds: [27],
  name: "Daytona",
  lapM: 4023,
  widthM: 16,
  headingDeg: 0,
  sections: oval([left(18, 420), straight(470)], left(82, 325), straight(940, "Superstretch")),
  pitLane: [
    [-760, -8],
    [-600, -24],
    [-300, -28],
    [0, -56],
    [300, -28],
    [600, -24],
    ...alongside(900, 1250, -12),
    [1420, -8],
  ],
  around: [
    ...inside,
    building(26, [-620, 40], [-420, 40], [-210, 40], [0, 40], [210, 40], [420, 40], [620, 40]),
    grandstand(1760, 2260, 32),
    // The road course.
    unusedTrack(
      12,
      [0, -116, 410],
      [0, -180, 400],
      [0, -230, 340],
      [0, -245, 250],
      [0, -290, -300],
      [0, -325, -340],
      [0, -358, -300],
      [0, -385, 60],
      [0, -325, 610],
      [0, -350, 650],
      [0, -385, 620],
      [0, -430, 460],
      [0, -480, 425],
      [0, -520, 460],
      [0, -498, 740],
      [0, -530, 800],
    ),
  ],
} satisfies CircuitDescription;
