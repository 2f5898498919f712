// Pages get the simulator's values once in full, and then only those that changed.

import type { Telemetry, TelemetryDelta } from "../../../contract/telemetry";
import { shortNumber } from "../short-numbers";
import { readsOnlyTime } from "./readers";

export type TelemetryField = keyof Telemetry;

const OPERATORS_ALONE: ReadonlySet<TelemetryField> = new Set(["AirTemp", "TrackTempCrew", "WindVel"]);

export function changedFields(before: Telemetry | undefined, now: Telemetry): TelemetryField[] {
  const fields = (Object.keys(now) as TelemetryField[]).filter((field) => !OPERATORS_ALONE.has(field));
  return before ? fields.filter((field) => !isSame(before[field], now[field])) : fields;
}

export function pickFields(record: Telemetry, fields: Iterable<TelemetryField>): TelemetryDelta {
  return Object.fromEntries(Array.from(fields, (field) => [field, shortened(record[field])]));
}

/** All that a page needs to say at which moment it showed something. */
const TIME_FIELDS: ReadonlySet<TelemetryField> = new Set(["SessionNum", "SessionTime"]);

export interface TelemetryReader {
  client: string;
  /** The class that its region is limited to. */
  carClassId: number | undefined;
}

/** These fields as the page reads them, or nothing when it reads none of them. */
export function telemetryFor(
  reader: TelemetryReader,
  record: Telemetry,
  fields: readonly TelemetryField[],
): TelemetryDelta | undefined {
  const read = readsOnlyTime(reader.client) ? fields.filter((field) => TIME_FIELDS.has(field)) : fields;
  if (read.length === 0) return undefined;
  const mapClassId = mapClassOf(reader);
  return pickFields(mapClassId === undefined ? record : withOneClass(record, mapClassId), read);
}

/** Two pages that agree in this read the same. */
export function telemetryViewOf(reader: TelemetryReader): string {
  return `${readsOnlyTime(reader.client)} ${mapClassOf(reader)}`;
}

// The map draws cars from telemetry alone. All others find the class's cars in the positions.
function mapClassOf({ client, carClassId }: TelemetryReader): number | undefined {
  return client === "trackmap" ? carClassId : undefined;
}

/** The track map draws every car that is somewhere on the lap, so those of other classes are nowhere. */
export function withOneClass(telemetry: Telemetry, carClassId: number): Telemetry {
  return {
    ...telemetry,
    CarIdxLapDistPct: telemetry.CarIdxLapDistPct.map((share, car) =>
      telemetry.CarIdxClass[car] === carClassId ? share : -1,
    ),
  };
}

function isSame(before: Telemetry[TelemetryField], now: Telemetry[TelemetryField]): boolean {
  if (!Array.isArray(before) || !Array.isArray(now)) return Object.is(before, now);
  return before.length === now.length && before.every((value, car) => Object.is(value, now[car]));
}

function shortened(value: Telemetry[TelemetryField]): unknown {
  return Array.isArray(value) ? value.map(shortNumber) : shortNumber(value);
}
