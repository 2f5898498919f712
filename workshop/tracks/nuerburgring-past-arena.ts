import { lastCorners, lowerLoop, pastTheArena, ravenol, upperCorners } from "../nuerburgring";
import { type CircuitDescription, inLapOrder } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

export default {
  id: 257,
  name: "Nürburgring without Arena",
  lapM: 4579,
  widthM: 12,
  headingDeg: 137,
  sections: inLapOrder(pastTheArena, lowerLoop, ravenol, upperCorners, lastCorners),
  pitLane: [[-260, 7], ...beside(-190, 190, 20), [260, 7]],
  around: [...paddock(-160, 160, 40), grandstand(-200, 180, -32)],
} satisfies CircuitDescription;
