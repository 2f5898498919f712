import { forest, intoTheForest, lowerLoop, pastTheArena, ravenol, upperCorners } from "../nuerburgring";
import { type CircuitDescription, inLapOrder, straight } from "../track-description";
import { beside, grandstand, paddock } from "../track-landmarks";

export default {
  id: 252,
  name: "Nürburgring 24h",
  lapM: 25378,
  widthM: 12,
  headingDeg: 137,
  sections: [
    ...inLapOrder(pastTheArena, lowerLoop, ravenol, upperCorners, intoTheForest, forest),
    straight(1090),
  ],
  pitLane: [[-260, 7], ...beside(-190, 190, 20), [260, 7]],
  around: [...paddock(-160, 160, 40), grandstand(-200, 180, -32)],
} satisfies CircuitDescription;
