import { lastCorners, lowerLoop, pastTheArena, ravenol, start, upperCorners } from "../nuerburgring";
import { type CircuitDescription, inLapOrder } from "../track-description";

export default {
  id: 257,
  name: "Nürburgring without Arena",
  lapM: 4579,
  ...start,
  sections: inLapOrder(pastTheArena, lowerLoop, ravenol, upperCorners, lastCorners),
} satisfies CircuitDescription;
