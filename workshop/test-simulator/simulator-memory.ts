// Writes frames into memory just as the simulator lays them out, so that its reader can be tried without it.

import { WINDOWS_LETTERS } from "../../desktop/host/simulator/real/document";
import type { SimulatorFrame } from "../../desktop/host/simulator/simulator";

export interface SimulatorMemory {
  bytes: Buffer;
  write(frame: SimulatorFrame): void;
  /** The simulator goes, and says so. */
  end(): void;
}

export const MEMORY_BYTES = 1024 * 1024;
const DOCUMENT_BYTES = 512 * 1024;
const TURNS = 3;
const TICKS_PER_SECOND = 60;
const TICKS_PER_FRAME = 4;

const TYPE = Object.freeze({ bool: 1, int: 2, bits: 3, float: 4, double: 5 });
const TYPE_BYTES: Record<number, number> = { 1: 1, 2: 4, 3: 4, 4: 4, 5: 8 };

type Values = Record<string, number | boolean | (number | boolean)[]>;

/** `leaveOut` names variables that this simulator does not have. */
export function createSimulatorMemory(
  bytes = Buffer.alloc(MEMORY_BYTES),
  leaveOut: readonly string[] = [],
): SimulatorMemory {
  let edition = 0;
  let written = 0;
  const turns = Array.from({ length: TURNS }, () => ({ tick: 0, offset: 0 }));

  function write({ telemetry, sessionText }: SimulatorFrame): void {
    const values = Object.entries(telemetry as unknown as Values).filter(
      ([name]) => !leaveOut.includes(name),
    );
    const lists = values.map(([name, value]) => ({ name, list: [value].flat() }));
    const table: Buffer[] = [];
    const record: Buffer[] = [];
    let recordLength = 0;
    for (const { name, list } of lists) {
      const type = typeOf(name, list[0]!);
      table.push(int32s(type, recordLength, list.length, 0), text(name, 32), text("", 64), text("", 32));
      for (const value of list) record.push(encoded(type, Number(value)));
      recordLength += list.length * TYPE_BYTES[type]!;
    }

    const headerLength = 112;
    const documentAt = headerLength + Buffer.concat(table).length;
    if (sessionText !== undefined) {
      text(sessionText, DOCUMENT_BYTES).copy(bytes, documentAt);
      edition++;
    }
    const turn = turns[written++ % TURNS]!;
    turn.offset = documentAt + DOCUMENT_BYTES + turns.indexOf(turn) * recordLength;
    turn.tick = TICKS_PER_FRAME * written;
    Buffer.concat(record).copy(bytes, turn.offset);
    Buffer.concat(table).copy(bytes, headerLength);
    int32s(
      ...[2, 1, TICKS_PER_SECOND],
      ...[edition, DOCUMENT_BYTES, documentAt],
      ...[lists.length, headerLength],
      ...[TURNS, recordLength, 0, 0],
      ...turns.flatMap(({ tick, offset }) => [tick, offset, 0, 0]),
    ).copy(bytes);
  }

  return { bytes, write, end: () => void bytes.writeInt32LE(0, 4) };
}

function typeOf(name: string, value: number | boolean): number {
  if (typeof value === "boolean") return TYPE.bool;
  if (/^(Replay)?SessionTime(?!OfDay)/.test(name)) return TYPE.double;
  if (/Flags$/.test(name)) return TYPE.bits;
  return /Time|Pct|Steer|Delta|Temp|Vel/.test(name) ? TYPE.float : TYPE.int;
}

function encoded(type: number, value: number): Buffer {
  const bytes = Buffer.alloc(TYPE_BYTES[type]!);
  if (type === TYPE.double) bytes.writeDoubleLE(value);
  else if (type === TYPE.float) bytes.writeFloatLE(value);
  else if (type === TYPE.bool) bytes.writeUInt8(value);
  else bytes.writeInt32LE(value | 0);
  return bytes;
}

function int32s(...values: number[]): Buffer {
  return Buffer.from(Int32Array.from(values).buffer);
}

/** Cut off or filled up with zeros. Accents come in one byte where that is possible, as the simulator has them. */
function text(value: string, length: number): Buffer {
  const parts = value.split(/([\u0080-\uFFFF]+)/).map((part) => {
    const oneByteEach = part.replace(/[\u0100-\uFFFF]/g, (letter) => {
      const place = WINDOWS_LETTERS.indexOf(letter);
      return place < 0 ? letter : String.fromCharCode(0x80 + place);
    });
    const isPossible = !/[\u0100-\uFFFF]/.test(oneByteEach);
    return isPossible ? Buffer.from(oneByteEach, "latin1") : Buffer.from(part);
  });
  return Buffer.concat([...parts, Buffer.alloc(length)], length);
}
