/*
 * Takes id, name, lap length, width and sections from the simulator's circuit, so the drawn track
 * follows the simulated one, and adds heading, pit lane shape and surroundings.
 */
import { CIRCUIT, LAP_LENGTH_M } from "../../desktop/host/simulator/weekend/circuit";
import { bridge, building, type CircuitDescription, river, yard } from "../track-description";

/**
 * The lane swings from 7 out to 20 within 80 m and back within the last 80, so its points stay in
 * order while exitM is more than 160 above entryM.
 */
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
    [exitM - 80, 20],
    [exitM, 7],
  ],
  around: [
    yard([-260, 50], [300, 50], [300, 130], [-260, 130]),
    building(18, [-20, 42], [300, 42]),
    building(16, [-220, -34], [-10, -34]),
    building(16, [20, -34], [260, -34]),
    bridge(5, [-260, -14], [-260, 34]),
    river(30, [1200, -320], [1400, -130], [1700, -110], [1980, -80], [2140, 10], [2230, 160], [2290, 420]),
  ],
} satisfies CircuitDescription;
