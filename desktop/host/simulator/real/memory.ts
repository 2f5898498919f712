// The memory in which the simulator lays its telemetry open: a header, a table of variables, a few records that are
// written in turn, and the session document. All numbers are little-endian.

/** What the operating system does for us; everything else only reads bytes. */
export interface SharedMemory {
  /** A copy of these bytes, fewer where the memory ends. */
  copy(offset: number, length: number): Buffer;
  close(): void;
}

export interface Header {
  version: number;
  /** Stays false in memory that another program holds on to after the simulator has gone. */
  isRunning: boolean;
  /** Its number rises with every new text. */
  document: { edition: number; length: number; offset: number };
  variables: { count: number; offset: number };
  recordLength: number;
  records: { tick: number; offset: number }[];
}

export interface Variable {
  type: number;
  offset: number;
  count: number;
}

export interface TelemetryRecord {
  /** Counts the simulator's steps, 60 a second. */
  tick: number;
  bytes: Buffer;
}

const HEADER_BYTES = 112;
const RUNNING_BIT = 1;
const FIRST_RECORD_AT = 48;
const RECORD_ENTRY_BYTES = 16;
const MOST_RECORDS = 4;

const VARIABLE_BYTES = 144;
const VARIABLE_NAME = Object.freeze({ from: 16, to: 48 });

export function readHeader(memory: SharedMemory): Header | undefined {
  const bytes = memory.copy(0, HEADER_BYTES);
  if (bytes.length < HEADER_BYTES) return undefined;
  const at = (offset: number) => bytes.readInt32LE(offset);
  const recordCount = Math.min(MOST_RECORDS, Math.max(0, at(32)));
  return {
    version: at(0),
    isRunning: (at(4) & RUNNING_BIT) !== 0,
    document: { edition: at(12), length: at(16), offset: at(20) },
    variables: { count: at(24), offset: at(28) },
    recordLength: at(36),
    records: Array.from({ length: recordCount }, (_, i) => {
      const entry = FIRST_RECORD_AT + i * RECORD_ENTRY_BYTES;
      return { tick: at(entry), offset: at(entry + 4) };
    }),
  };
}

export function readVariables(memory: SharedMemory, { variables }: Header): Map<string, Variable> {
  const table = memory.copy(variables.offset, variables.count * VARIABLE_BYTES);
  const known = new Map<string, Variable>();
  for (let entry = 0; entry + VARIABLE_BYTES <= table.length; entry += VARIABLE_BYTES) {
    const name = textUpToZero(table.subarray(entry + VARIABLE_NAME.from, entry + VARIABLE_NAME.to));
    const [type, offset, count] = [0, 4, 8].map((field) => table.readInt32LE(entry + field));
    known.set(name, { type: type!, offset: offset!, count: count! });
  }
  return known;
}

/** Undefined when the simulator wrote over the record while it was copied; the next look finds another one. */
export function readNewestRecord(memory: SharedMemory, header: Header): TelemetryRecord | undefined {
  const { records, recordLength } = header;
  const newest = records.reduce((best, { tick }, i) => (tick > records[best]!.tick ? i : best), 0);
  const record = records[newest];
  if (!record) return undefined;
  const bytes = memory.copy(record.offset, recordLength);
  const isWhole = readHeader(memory)?.records[newest]?.tick === record.tick;
  return isWhole ? { tick: record.tick, bytes } : undefined;
}

export function textUpToZero(bytes: Buffer): string {
  const end = bytes.indexOf(0);
  return bytes.toString("latin1", 0, end < 0 ? bytes.length : end);
}
