// What the host has seen of the running event, in a file of the data folder: started again in the middle of a race, it
// goes on where it was. Most of it never changes again, so the file only grows, and says which of its parts have gone.

import { readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { type FileHandle, mkdir, open, rename } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { deserialize, serialize } from "node:v8";
import { deflateRaw, inflateRawSync } from "node:zlib";

/** Something that has memories to keep. Each is an object of its own and stays as it is; what changes is a new one. */
export interface Memory {
  /** Oldest first, each with its place among them. */
  parts(): Iterable<[part: object, place: string | number]>;
  takeUp(parts: [part: object, place: string | number][]): void;
}

export interface RaceFile {
  /** Takes up what was kept under this name, if anything, and keeps what follows there. Until then nothing is kept. */
  open(name: string, isSameRace: (last: RaceMark) => boolean): boolean;
  /** Nothing more is kept until the next one is opened. */
  close(): Promise<void>;
}

/** When something was kept last: by the race's clock and by the one on the wall. */
export interface RaceMark {
  sessionNum: number;
  sessionTime: number;
  wallMs: number;
}

export interface RaceFileParts {
  folder: string;
  memories: Record<string, Memory>;
  mark(): RaceMark;
  /** Hears once of each reason for which nothing can be kept. */
  complain(reason: string): void;
  saveEveryMs?: number;
}

interface Entry {
  mark: RaceMark;
  added: { id: number; memory: string; place: string | number; part: object }[];
  gone: number[];
}

interface OpenRace {
  path: string;
  /** Everything that the file holds. */
  kept: Map<object, number>;
  nextId: number;
  /** Infinity for a file that has to be written anew. */
  bytes: number;
}

const SAVE_EVERY_MS = 5_000;
const LENGTH_BYTES = 4;
/** Memories hold less than a hundred megabytes; beyond this the file is written anew, without the parts that have gone. */
const FILE_BYTES = 250 * 2 ** 20;
/** Of events that are over. With the running one, and while that is written anew, a gigabyte is never reached. */
const OLD_BYTES = 300 * 2 ** 20;
const OLD_MS = 7 * 24 * 3600 * 1000;
const ENDING = ".race";

const deflate = promisify(deflateRaw);

export function createRaceFile(parts: RaceFileParts): RaceFile {
  const { folder, memories, saveEveryMs = SAVE_EVERY_MS } = parts;
  let race: OpenRace | undefined;
  let timer: NodeJS.Timeout | undefined;
  let writing = Promise.resolve();
  let complaint = "";

  function save(): void {
    // The next race may be open before this one is written.
    const own = race;
    if (!own) return;
    const isAfresh = own.bytes > FILE_BYTES;
    if (isAfresh) own.kept = new Map();
    const entry = serialize({ mark: parts.mark(), ...takeStock(own, memories) } satisfies Entry);
    writing = writing
      .then(async () => {
        await mkdir(folder, { recursive: true, mode: 0o700 });
        const packed = await deflate(entry);
        const length = Buffer.alloc(LENGTH_BYTES);
        length.writeUInt32LE(packed.length);
        const record = Buffer.concat([length, packed]);
        if (isAfresh) await writeAfresh(own.path, record);
        else await append(own.path, record);
        own.bytes = (isAfresh ? 0 : own.bytes) + record.length;
        complaint = "";
      })
      .catch(({ message }: Error) => {
        // Parts of this entry may be on disk or not: the next one writes all of them.
        own.bytes = Number.POSITIVE_INFINITY;
        if (message !== complaint) parts.complain(message);
        complaint = message;
      });
  }

  return {
    open(name, isSameRace) {
      clearInterval(timer);
      save();
      const path = join(folder, name + ENDING);
      writing = writing.then(() => removeOldRaces(folder, name + ENDING)).catch(() => {});
      const found = readRace(path);
      const isKnown = found.mark !== undefined && isSameRace(found.mark);
      const known = isKnown ? found.parts : [];
      for (const [name, memory] of Object.entries(memories)) {
        memory.takeUp(known.filter((one) => one.memory === name).map(({ part, place }) => [part, place]));
      }
      // A torn end would hide whatever is written behind it, and so would another race.
      const isWhole = isKnown && found.isWhole;
      race = {
        path,
        kept: new Map(isWhole ? found.parts.map(({ part, id }) => [part, id]) : []),
        nextId: found.nextId,
        bytes: isWhole ? found.bytes : Number.POSITIVE_INFINITY,
      };
      timer = setInterval(save, saveEveryMs);
      return isKnown;
    },
    async close() {
      clearInterval(timer);
      save();
      race = undefined;
      await writing;
    },
  };
}

/** What has come and gone since the last time. */
function takeStock(race: OpenRace, memories: Record<string, Memory>): Omit<Entry, "mark"> {
  const { kept } = race;
  const present = new Set<object>();
  const added: Entry["added"] = [];
  for (const [name, memory] of Object.entries(memories)) {
    for (const [part, place] of memory.parts()) {
      present.add(part);
      if (kept.has(part)) continue;
      kept.set(part, race.nextId);
      added.push({ id: race.nextId++, memory: name, place, part });
    }
  }
  const gone: number[] = [];
  for (const [part, id] of kept) {
    if (present.has(part)) continue;
    kept.delete(part);
    gone.push(id);
  }
  return { added, gone };
}

async function append(path: string, record: Buffer): Promise<void> {
  await writeThrough(await open(path, "a", 0o600), record);
}

async function writeAfresh(path: string, record: Buffer): Promise<void> {
  await writeThrough(await open(`${path}.new`, "w", 0o600), record);
  await rename(`${path}.new`, path);
}

async function writeThrough(file: FileHandle, record: Buffer): Promise<void> {
  try {
    await file.writeFile(record);
    await file.datasync();
  } finally {
    await file.close();
  }
}

interface Race {
  parts: Entry["added"];
  mark?: RaceMark;
  nextId: number;
  bytes: number;
  /** The host was not killed while it wrote. */
  isWhole: boolean;
}

function readRace(path: string): Race {
  const data = readIfThere(path);
  const parts = new Map<number, Entry["added"][number]>();
  const race: Race = { parts: [], nextId: 0, bytes: 0, isWhole: false };
  while (race.bytes + LENGTH_BYTES <= data.length) {
    const from = race.bytes + LENGTH_BYTES;
    const until = from + data.readUInt32LE(race.bytes);
    let entry: Entry;
    try {
      entry = deserialize(inflateRawSync(data.subarray(from, until)));
    } catch {
      break;
    }
    for (const part of entry.added) parts.set(part.id, part);
    for (const id of entry.gone) parts.delete(id);
    race.nextId = (entry.added.at(-1)?.id ?? race.nextId - 1) + 1;
    race.mark = entry.mark;
    race.bytes = until;
  }
  race.parts = [...parts.values()];
  race.isWhole = race.bytes === data.length;
  return race;
}

function readIfThere(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch {
    return Buffer.alloc(0);
  }
}

function removeOldRaces(folder: string, present: string): void {
  const files = readdirSync(folder)
    .filter((name) => name.includes(ENDING) && name !== present)
    .map((name) => ({ path: join(folder, name), ...ageAndSizeOf(join(folder, name)) }))
    .sort((one, other) => other.changedMs - one.changedMs);
  let bytes = 0;
  for (const { path, size, changedMs } of files) {
    bytes += size;
    if (bytes > OLD_BYTES || Date.now() - changedMs > OLD_MS) rmSync(path, { force: true });
  }
}

function ageAndSizeOf(path: string) {
  const { mtimeMs: changedMs, size } = statSync(path);
  return { changedMs, size };
}
