// All circuits that are described, and what each becomes. A new file in tracks/ is enough to add one.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { TrackRecord } from "../contract/track";
import type { CircuitDescription } from "./track-description";
import { frameFor, writeRecord } from "./track-record";
import { drawScenery } from "./track-scenery";
import { shapeCircuit } from "./track-shape";

export interface CircuitFiles {
  record: TrackRecord;
  /** Text by path below the served data. */
  files: Map<string, string>;
}

export async function loadCircuits(): Promise<CircuitDescription[]> {
  const names = readdirSync(join("workshop", "tracks")).map((file) => file.replace(".ts", ""));
  return Promise.all(names.sort().map(loadCircuit));
}

export async function loadCircuit(name: string): Promise<CircuitDescription> {
  return (await import(`./tracks/${name}.ts`)).default;
}

export function drawCircuit(circuit: CircuitDescription): CircuitFiles {
  const shape = shapeCircuit(circuit.sections, circuit.lapM, circuit.headingDeg);
  const frame = frameFor(shape);
  const record = writeRecord(circuit, shape, frame);
  const files = new Map([[`tracks/${circuit.id}.json`, `${JSON.stringify(record)}\n`]]);
  for (const [layer, drawing] of Object.entries(drawScenery(circuit, shape, frame))) {
    files.set(`track-scenery/${circuit.id}/${layer}.svg`, drawing);
  }
  return { record, files };
}
