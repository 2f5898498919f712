import { type CircuitDescription, left, type Place, right, straight } from "../track-description";
import { beside, bridge, grandstand, paddock, unusedTrack } from "../track-landmarks";

/** One end of the old oval, half a circle from beside the start straight to the far side. */
function banking(aheadM: number, direction: 1 | -1): Place[] {
  const half = Array.from({ length: 9 }, (_, i): Place => {
    const angle = (i * Math.PI) / 8;
    return [0, 295 - 304 * Math.cos(angle), aheadM + direction * 304 * Math.sin(angle)];
  });
  const straightM = aheadM - direction * 130;
  return [[0, -9, straightM], ...half, [0, 599, straightM]];
}

/** The banked oval of 1955, under which the track passes on its way to Ascari. */
export const oldOval = unusedTrack(12, ...banking(830, 1), ...banking(-460, -1).reverse(), [0, -9, 700]);

/** What stands beside the start line is the same for every layout. */
export const start = {
  pitLane: [[-430, 7], ...beside(-340, 420, 24), [540, 7]],
  around: [...paddock(-200, 190, 44), grandstand(-260, 280, -30)],
} satisfies Partial<CircuitDescription>;

export default {
  id: 239,
  name: "Monza",
  lapM: 5793,
  widthM: 14,
  land: "forest",
  headingDeg: 275,
  sections: [
    straight(591, "Rettifilo Tribune"),
    right(92, 11, 1, "Rettifilo"),
    straight(13),
    left(113, 15, 2, "Rettifilo"),
    straight(75),
    right(19, 259),
    straight(103),
    right(82, 333, 3, "Curva Grande"),
    straight(409),
    left(67, 15, 4, "Roggia"),
    straight(14),
    right(54, 19, 5, "Roggia"),
    straight(299),
    right(102, 73, 6, "Lesmo"),
    straight(240),
    right(67, 33, 7, "Lesmo"),
    straight(318),
    left(12, 638),
    straight(579, "Serraglio"),
    left(63, 47, 8, "Ascari"),
    right(66, 113, 9, "Ascari"),
    left(47, 84, 10, "Ascari"),
    straight(932, "Rettifilo Centro"),
    right(105, 83, 11, "Parabolica"),
    right(61, 178),
    right(13, 1337),
    straight(372, "Rettifilo Tribune"),
  ],
  pitLane: start.pitLane,
  around: [
    ...start.around,
    grandstand(470, 560, -34),
    grandstand(1650, 1730, -44),
    grandstand(2140, 2210, -62),
    grandstand(3480, 3560, 52),
    oldOval,
    bridge(14, [3205, 25], [3269, -25]),
  ],
} satisfies CircuitDescription;
