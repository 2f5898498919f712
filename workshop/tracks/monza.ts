import {
  bridge,
  type CircuitDescription,
  grandstand,
  left,
  type Place,
  paddock,
  right,
  straight,
  unusedTrack,
} from "../track-description";

/** One end of the old oval, half a circle from beside the start straight to the far side. */
function banking(aheadM: number, direction: 1 | -1): Place[] {
  const half = Array.from({ length: 9 }, (_, i): Place => {
    const angle = (i * Math.PI) / 8;
    return [0, 295 - 304 * Math.cos(angle), aheadM + direction * 304 * Math.sin(angle)];
  });
  const straightM = aheadM - direction * 130;
  return [[0, -9, straightM], ...half, [0, 599, straightM]];
}

export default {
  id: 239,
  name: "Monza",
  lapM: 5793,
  widthM: 14,
  headingDeg: 180,
  sections: [
    straight(693, "Rettifilo Tribune"),
    right(82, 17, 1, "Rettifilo"),
    straight(16),
    left(98, 17, 2, "Rettifilo"),
    straight(163),
    right(67, 338, 3, "Curva Grande"),
    straight(425),
    left(63, 30, 4, "Roggia"),
    straight(24),
    right(64, 32, 5, "Roggia"),
    straight(324),
    right(87, 76, 6, "Lesmo 1"),
    straight(214),
    right(77, 65, 7, "Lesmo 2"),
    straight(336),
    left(13, 503),
    straight(496, "Serraglio"),
    left(50, 80, 8, "Ascari"),
    straight(51),
    right(80, 101, 9, "Ascari"),
    straight(41),
    left(43, 171, 10, "Ascari"),
    straight(933, "Rettifilo Centro"),
    right(90, 107, 11, "Parabolica"),
    right(81, 183),
    straight(478, "Rettifilo Tribune"),
  ],
  pitLane: [
    [-430, 7],
    [-340, 24],
    [420, 24],
    [540, 7],
  ],
  around: [
    ...paddock(-200, 190, 44),
    grandstand(-260, 280, -30),
    grandstand(560, 660, -34),
    grandstand(1650, 1730, -44),
    grandstand(2140, 2210, -62),
    grandstand(3480, 3560, 52),
    // The banked oval of 1955, under which the track passes on its way to Ascari.
    unusedTrack(12, ...banking(830, 1), ...banking(-460, -1).reverse(), [0, -9, 700]),
    bridge(14, [3335, 25], [3399, -25]),
  ],
} satisfies CircuitDescription;
