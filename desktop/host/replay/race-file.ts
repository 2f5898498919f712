// What the host has seen of the running event, in a file of the data folder: started again in the middle of a race, it
// goes on where it was. Most of it never changes again, so the file only grows, and says which of its parts have gone.
// Beside it lies what else the host knew by heart a moment ago, and would need long to work out anew.

import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { constants, mkdir, open, readdir, readFile, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { deserialize, serialize } from "node:v8";
import { deflateRaw, inflateRaw } from "node:zlib";
import { FRESH_ENDING, renameWhenFree, replaceFile } from "../saved-file";

/** Something that has memories to keep. Each is an object of its own and stays as it is; what changes is a new one. */
export interface Memory {
  /** Oldest first, each with its place among them. */
  parts(): Iterable<[part: object, place: string | number]>;
  takeUp(parts: [part: object, place: string | number][]): void;
}

/** Something that follows the race, and can go on from where it stood at an earlier moment. */
export interface Follower {
  /** Plain data, and all that the next frame depends on. It is not to be changed. */
  standing(): unknown;
  goOnFrom(standing: unknown): void;
}

export interface RaceFile {
  /**
   * Takes up what was kept under this name, if anything, and keeps what follows there. Until then nothing is kept.
   * Answers where the followers stand now, if there was a moment that they could go on from.
   */
  open(name: string, isSameRace: (last: RaceMark) => boolean): Promise<RaceMark | undefined>;
  /** Nothing more is kept until the next one is opened. */
  close(): Promise<void>;
}

/** When something was kept: by the race's clock and by the one on the wall. */
export interface RaceMark {
  eventId: number;
  sessionNum: number;
  sessionTime: number;
  wallMs: number;
}

export interface RaceFileParts {
  folder: string;
  memories: Record<string, Memory>;
  followers: Record<string, Follower>;
  mark(): RaceMark;
  /** Hears once of each reason for which nothing can be kept. */
  complain(reason: string): void;
  /** Everything is kept again. */
  recover(): void;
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
  /** What stands behind them was never finished. */
  bytes: number;
}

interface Standing {
  program: string;
  mark: RaceMark;
  standings: Record<string, unknown>;
}

const SAVE_EVERY_MS = 5_000;
/** From there on the race is followed once more, which takes a moment. */
const STANDINGS_EVERY = 6;
/** Under a megabyte: writing them down must not hold up a frame, however much has gathered while the disk was full. */
const PARTS_AT_ONCE = 12;
const LENGTH_BYTES = 4;
/** Memories hold less than a hundred megabytes; beyond this the file is written anew, without the parts that have gone. */
const FILE_BYTES = 250 * 2 ** 20;
/** Of events that are over. With the running one, and while that is written anew, a gigabyte is never reached. */
const OLD_BYTES = 300 * 2 ** 20;
const OLD_MS = 7 * 24 * 3600 * 1000;
const ENDING = ".race";
const STANDING_ENDING = ".standing";

const deflate = promisify(deflateRaw);
const inflate = promisify(inflateRaw);

/** Another version follows the race in another way, and could not go on from there. */
const PROGRAM = createHash("sha256")
  .update(readFileSync(fileURLToPath(import.meta.url)))
  .digest("hex");

export function createRaceFile(parts: RaceFileParts): RaceFile {
  const { folder, memories, followers, saveEveryMs = SAVE_EVERY_MS } = parts;
  let race: OpenRace | undefined;
  let timer: NodeJS.Timeout | undefined;
  let saving: Promise<void> | undefined;
  let savings = 0;
  let complaint = "";

  function saveSoon(): void {
    // A slow disk must not gather one copy after the other.
    saving ??= save(savings++ % STANDINGS_EVERY === 0).finally(() => {
      saving = undefined;
    });
  }

  async function save(hasTimeForStanding: boolean): Promise<void> {
    if (!race) return;
    try {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      if (race.bytes > FILE_BYTES) race = await writtenAnew(race);
      else await writeNews(race);
      // On a full disk there may be room for the smaller of the two.
      if (!hasTimeForStanding) return;
      await writeStanding(race.path + STANDING_ENDING);
      if (complaint !== "") parts.recover();
      complaint = "";
    } catch (error) {
      const { message } = error as Error;
      if (message !== complaint) parts.complain(message);
      complaint = message;
    }
  }

  async function writeNews(own: OpenRace): Promise<void> {
    for (let isAll = false; !isAll; ) {
      const { added, gone } = newsOf(own, memories);
      const some = added.slice(0, PARTS_AT_ONCE);
      isAll = some.length === added.length;
      const now = some.map((part, at) => ({ ...part, id: own.nextId + at }));
      const entry: Entry = { mark: parts.mark(), added: now, gone: gone.map((part) => own.kept.get(part)!) };
      own.bytes = await writeAt(own.path, own.bytes, await packed(entry));
      for (const { part, id } of now) own.kept.set(part, id);
      for (const part of gone) own.kept.delete(part);
      own.nextId += now.length;
    }
  }

  async function writtenAnew({ path }: OpenRace): Promise<OpenRace> {
    const anew: OpenRace = { path: path + FRESH_ENDING, kept: new Map(), nextId: 0, bytes: 0 };
    await writeNews(anew);
    await renameWhenFree(anew.path, path);
    return { ...anew, path };
  }

  async function writeStanding(path: string): Promise<void> {
    const standings = Object.entries(followers).map(([name, follower]) => [name, follower.standing()]);
    const now: Standing = {
      program: PROGRAM,
      mark: parts.mark(),
      standings: Object.fromEntries(standings),
    };
    await replaceFile(path, await packed(now));
  }

  async function readStanding(
    path: string,
    isSameRace: (then: RaceMark) => boolean,
  ): Promise<RaceMark | undefined> {
    const now = parts.mark();
    try {
      const { program, mark, standings } = (await unpacked(await readFile(path))) as Standing;
      const isBefore =
        mark.sessionNum < now.sessionNum ||
        (mark.sessionNum === now.sessionNum && mark.sessionTime <= now.sessionTime);
      const isOurs = program === PROGRAM && mark.eventId === now.eventId && isSameRace(mark);
      if (!isOurs || !isBefore) return undefined;
      for (const [name, follower] of Object.entries(followers)) follower.goOnFrom(standings[name]);
      return mark;
    } catch {
      // Then all of it is worked out anew.
      return undefined;
    }
  }

  async function close(): Promise<void> {
    clearInterval(timer);
    await saving;
    await save(true);
    race = undefined;
  }

  return {
    async open(name, isSameRace) {
      await close();
      const path = join(folder, name + ENDING);
      await removeOldRaces(folder, name + ENDING).catch(() => {});
      const found = await readRace(path);
      const { mark } = found;
      const isKnown = mark !== undefined && isSameRace(mark);
      const known = isKnown ? found.parts : [];
      for (const [name, memory] of Object.entries(memories)) {
        memory.takeUp(known.filter((one) => one.memory === name).map(({ part, place }) => [part, place]));
      }
      race = {
        path,
        kept: new Map(known.map(({ part, id }) => [part, id])),
        nextId: found.nextId,
        bytes: isKnown ? found.bytes : 0,
      };
      timer = setInterval(saveSoon, saveEveryMs);
      return isKnown ? readStanding(path + STANDING_ENDING, isSameRace) : undefined;
    },
    close,
  };
}

/** What has come and gone since the last time. */
function newsOf({ kept }: OpenRace, memories: Record<string, Memory>) {
  const present = new Set<object>();
  const added: Omit<Entry["added"][number], "id">[] = [];
  for (const [memory, { parts }] of Object.entries(memories)) {
    for (const [part, place] of parts()) {
      present.add(part);
      if (!kept.has(part)) added.push({ memory, place, part });
    }
  }
  return { added, gone: [...kept.keys()].filter((part) => !present.has(part)) };
}

function packed(content: unknown): Promise<Buffer> {
  return deflate(serialize(content), { level: 1 });
}

async function unpacked(content: Uint8Array): Promise<unknown> {
  return deserialize(await inflate(content));
}

/** Answers where the next one goes. */
async function writeAt(path: string, at: number, entry: Buffer): Promise<number> {
  const length = Buffer.alloc(LENGTH_BYTES);
  length.writeUInt32LE(entry.length);
  const file = await open(path, constants.O_RDWR | constants.O_CREAT, 0o600);
  try {
    await file.truncate(at);
    await file.write(Buffer.concat([length, entry]), 0, LENGTH_BYTES + entry.length, at);
    await file.datasync();
  } catch (error) {
    // The last bytes of a full disk belong to the settings.
    await file.truncate(at).catch(() => {});
    throw error;
  } finally {
    await file.close();
  }
  return at + LENGTH_BYTES + entry.length;
}

interface Race {
  parts: Entry["added"];
  mark?: RaceMark;
  nextId: number;
  /** Up to the last entry that is whole: the host may have been killed while it wrote. */
  bytes: number;
}

async function readRace(path: string): Promise<Race> {
  const data = await readFile(path).catch(() => Buffer.alloc(0));
  const parts = new Map<number, Entry["added"][number]>();
  const race: Race = { parts: [], nextId: 0, bytes: 0 };
  while (race.bytes + LENGTH_BYTES <= data.length) {
    const from = race.bytes + LENGTH_BYTES;
    const until = from + data.readUInt32LE(race.bytes);
    let entry: Entry;
    try {
      entry = (await unpacked(data.subarray(from, until))) as Entry;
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
  return race;
}

async function removeOldRaces(folder: string, present: string): Promise<void> {
  const isOld = (name: string) => !name.startsWith(present) || name.endsWith(FRESH_ENDING);
  const names = (await readdir(folder)).filter((name) => name.includes(ENDING) && isOld(name));
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name);
      const { mtimeMs: changedMs, size } = await stat(path);
      return { path, changedMs, size };
    }),
  );
  files.sort((one, other) => other.changedMs - one.changedMs);
  let bytes = 0;
  for (const { path, size, changedMs } of files) {
    bytes += size;
    const isOver = bytes > OLD_BYTES || Date.now() - changedMs > OLD_MS;
    // A host that was killed while it wrote left half a file.
    if (isOver || path.endsWith(FRESH_ENDING)) await rm(path, { force: true });
  }
}
