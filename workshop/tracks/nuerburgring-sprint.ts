import { arena, lastCorners, ravenol, shortCut, upperCorners } from "../nuerburgring";
import { type CircuitDescription, inLapOrder } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

export default {
  id: 259,
  name: "Nürburgring Sprint",
  lapM: 3627,
  widthM: 12,
  headingDeg: 137,
  sections: inLapOrder(arena, shortCut, ravenol, upperCorners, lastCorners),
  pitLane: [[-260, 7], ...beside(-190, 190, 20), [260, 7]],
  around: [...paddock(-160, 160, 40), grandstand(-200, 180, -32)],
} satisfies CircuitDescription;
