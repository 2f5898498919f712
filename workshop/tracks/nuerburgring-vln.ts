import { arena, forest, intoTheForest, shortCut, upperCorners } from "../nuerburgring";
import { type CircuitDescription, inLapOrder, left, straight } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

export default {
  id: 262,
  name: "Nürburgring VLN",
  lapM: 24358,
  widthM: 12,
  headingDeg: 137,
  sections: [
    // The lone bend is the Ravenol-Kurve, whose number finds no room between the roads.
    ...inLapOrder(arena, shortCut, [left(84, 42)], upperCorners, intoTheForest, forest),
    straight(1090),
  ],
  pitLane: [[-260, 7], ...beside(-190, 190, 20), [260, 7]],
  around: [...paddock(-160, 160, 40), grandstand(-200, 180, -32)],
} satisfies CircuitDescription;
