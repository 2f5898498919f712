import { arena, lastCorners, ravenol, shortCut, start, upperCorners } from "../nuerburgring";
import { type CircuitDescription, inLapOrder } from "../track-description";

export default {
  id: 259,
  name: "Nürburgring Sprint",
  lapM: 3627,
  ...start,
  sections: inLapOrder(arena, shortCut, ravenol, upperCorners, lastCorners),
} satisfies CircuitDescription;
