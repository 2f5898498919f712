import { arena, forest, intoTheForest, lowerLoop, ravenol, start, upperCorners } from "../nuerburgring";
import { type CircuitDescription, inLapOrder, straight } from "../track-description";

export default {
  id: 264,
  name: "Nürburgring Long",
  lapM: 25947,
  ...start,
  sections: [...inLapOrder(arena, lowerLoop, ravenol, upperCorners, intoTheForest, forest), straight(1090)],
} satisfies CircuitDescription;
