/*
 * Describes a left-hand oval whose front stretch is one wide bend, with the pit lane on its inner
 * side and an unused track that closes on its own first point.
 */
import { type CircuitDescription, left, oval, straight } from "../track-description";
import { alongside, building, grandstand, infield, unusedTrack } from "../track-landmarks";

/**
 * The turns add up to 2 x 30 + 4 x 75 = 360 degrees. The second corner begins at about 890 m, so
 * the pit lane, which ends at 1060, joins the track within it.
 */
export default {
  id: 276,
  alsoIds: [124],
  name: "Michigan",
  lapM: 3219,
  widthM: 22,
  headingDeg: 0,
  sections: oval([left(30, 1000)], left(75, 280), straight(700)),
  pitLane: [
    [-680, -11],
    [-520, -28],
    [-260, -34],
    [0, -44],
    [260, -34],
    [520, -28],
    ...alongside(700, 1000, -16),
    [1060, -11],
  ],
  around: [
    ...infield(-170, 170, 92),
    building(26, [-560, 38], [-380, 38], [-190, 38], [0, 38], [190, 38], [380, 38], [560, 38]),
    grandstand(1450, 1700, 36),
    unusedTrack(
      11,
      [0, -260, -420],
      [0, -400, -400],
      [0, -430, 0],
      [0, -400, 400],
      [0, -260, 420],
      [0, -230, 0],
      [0, -260, -420],
    ),
  ],
} satisfies CircuitDescription;
