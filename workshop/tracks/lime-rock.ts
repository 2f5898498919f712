/*
 * Holds the pieces that the Lime Rock layouts are built from, with the plain layout as the
 * default. A lap runs through toUphill, one form of the Uphill, one form of West Bend and
 * downhill, and spreads the same place.
 */
import { type CircuitDescription, left, right, type Section, straight } from "../track-description";
import { beside, bridge, paddock, river, road } from "../track-landmarks";

/** The layouts have everything in common but the Uphill and West Bend, each of which has a way with a chicane. */
export const place = {
  lapM: 2462,
  widthM: 11,
  land: "forest",
  headingDeg: 0,
  pitLane: [[-330, 7], ...beside(-250, 150, 20), [260, 7]],
  around: [
    ...paddock(-200, 60, 40),
    bridge(5, [1390, -13], [1390, 13]),
    river(9, [900, -160], [1000, -110], [1150, -90], [1300, -110], [1420, -180]),
    road(6, [-430, -60], [-250, -70], [0, -80], [260, -90]),
  ],
} satisfies Partial<CircuitDescription>;

export const toUphill: Section[] = [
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
];

export const uphill: Section[] = [right(59, 56, 5, "The Uphill"), straight(220)];
/**
 * It turns 78 - 56 + 37 = 59 degrees to the right, as much as the plain corner, so the road leaves
 * it in the same direction.
 */
export const uphillChicane: Section[] = [
  right(78, 26, 5, "The Uphill"),
  straight(20),
  left(56, 30, 6, "The Uphill"),
  straight(20),
  right(37, 40, 7, "The Uphill"),
];

export const westBend: Section[] = [right(61, 95, 6, "West Bend"), straight(162)];
/**
 * Here too the turn is that of the plain corner, 72 - 52 + 41 = 61 degrees, and both forms are
 * about 263 m long with their straights.
 */
export const westBendChicane: Section[] = [
  right(72, 30, 6, "West Bend"),
  straight(20),
  left(52, 30, 7, "West Bend"),
  straight(20),
  right(41, 40, 8, "West Bend"),
  straight(130),
];

export const downhill: Section[] = [right(67, 114, 7, "The Downhill"), straight(402, "Sam Posey Straight")];

export default {
  id: 352,
  alsoIds: [1, 160, 508],
  name: "Lime Rock",
  ...place,
  sections: [...toUphill, ...uphill, ...westBend, ...downhill],
} satisfies CircuitDescription;
