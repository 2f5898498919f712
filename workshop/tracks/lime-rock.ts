import { type CircuitDescription, left, right, straight } from "../track-description";
import { beside, bridge, paddock, river, road } from "../track-landmarks";

export default {
  id: 352,
  alsoIds: [1, 160, 508],
  name: "Lime Rock",
  lapM: 2462,
  widthM: 11,
  headingDeg: 0,
  sections: [
    straight(255),
    right(85, 77, 1, "Big Bend"),
    straight(25),
    right(99, 63, 2, "Big Bend"),
    straight(98),
    left(116, 52, 3, "Left-Hander"),
    straight(84),
    right(90, 49, 4, "Right-Hander"),
    straight(208, "No Name Straight"),
    right(16, 510),
    straight(171),
    right(59, 56, 5, "The Uphill"),
    straight(220),
    right(61, 95, 6, "West Bend"),
    straight(162),
    right(67, 114, 7, "The Downhill"),
    straight(402, "Sam Posey Straight"),
  ],
  pitLane: [[-330, 7], ...beside(-250, 150, 20), [260, 7]],
  around: [
    ...paddock(-200, 60, 40),
    bridge(5, [1390, -13], [1390, 13]),
    river(9, [900, -160], [1000, -110], [1150, -90], [1300, -110], [1420, -180]),
    road(6, [-430, -60], [-250, -70], [0, -80], [260, -90]),
  ],
} satisfies CircuitDescription;
