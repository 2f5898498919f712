import { CIRCUIT, LAP_LENGTH_M } from "../../../desktop/host/simulator/weekend/circuit";
import { bridge, building, grandstand, lake, paddock, river, unusedTrack } from "../beside-the-track";
import type { CircuitDescription } from "../description";

const { entryM, exitM } = CIRCUIT.pitLane;

export default {
  id: CIRCUIT.trackId,
  name: CIRCUIT.displayName,
  lapM: LAP_LENGTH_M,
  widthM: CIRCUIT.widthM,
  headingDeg: 0,
  sections: CIRCUIT.sections,
  pitLane: [
    [entryM, 7],
    [entryM + 80, 20],
    [exitM - 70, 20],
    [exitM, 7],
  ],
  around: [
    ...paddock(10, 300, 42),
    grandstand(-220, -10, -30),
    grandstand(20, 260, -30),
    grandstand(420, 470, -72),
    grandstand(1190, 1250, -62),
    grandstand(2070, 2110, -62),
    grandstand(3650, 3710, 78),
    bridge(5, [-290, -14], [-290, 30]),
    river(
      26,
      [1100, -4000],
      [1100, -330],
      [1300, -120],
      [1650, -80],
      [1950, -80],
      [2050, -100, 60],
      [2050, -140, 260],
      [2050, -330, 520],
      [2050, -2500, 3300],
    ),
    bridge(8, [2050, -70, 120], [2050, -145, 120]),
    river(6, [2170, -70, -230], [2170, -70, -110], [2170, 0], [2170, 60, 20]),
    lake([2170, 50, 10], [2170, 50, 60], [2170, 90, 110], [2170, 160, 90], [2170, 150, 0], [2170, 90, -20]),
    building(10, [2170, 30, 50], [2170, 30, 70]),
    ...[4180, 4215, 4250, 4300, 4330].map((atM, i) =>
      building(10, [atM, -70 - 12 * (i % 2)], [atM + 14, -70 - 12 * (i % 2)]),
    ),
    // The short circuit.
    unusedTrack(12, [1280, 2], [1280, 50, 110], [3510, 290], [3510, 110], [3550, 24], [3610, 2]),
  ],
} satisfies CircuitDescription;
