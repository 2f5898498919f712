import { arena, forest, intoTheForest, shortCut, start, upperCorners } from "../nuerburgring";
import { type CircuitDescription, inLapOrder, left, straight } from "../track-description";

export default {
  id: 262,
  name: "Nürburgring VLN",
  lapM: 24358,
  ...start,
  sections: [
    // The lone bend is the Ravenol-Kurve, whose number finds no room between the roads.
    ...inLapOrder(arena, shortCut, [left(84, 42)], upperCorners, intoTheForest, forest),
    straight(1090),
  ],
} satisfies CircuitDescription;
