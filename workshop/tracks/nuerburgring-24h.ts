import {
  forest,
  intoTheForest,
  lowerLoop,
  pastTheArena,
  ravenol,
  start,
  upperCorners,
} from "../nuerburgring";
import { type CircuitDescription, inLapOrder, straight } from "../track-description";

export default {
  id: 252,
  name: "Nürburgring 24h",
  lapM: 25378,
  ...start,
  sections: [
    ...inLapOrder(pastTheArena, lowerLoop, ravenol, upperCorners, intoTheForest, forest),
    straight(1090),
  ],
} satisfies CircuitDescription;
