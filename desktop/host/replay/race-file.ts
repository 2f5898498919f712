// What the host has seen of the running event, in a file of the data folder: started again in the middle of a race, it
// goes on where it was. Most of it never changes again, so the file only grows, and says which of its parts have gone.
// Once the file has their packed bytes, memory has them no more.
// Beside it lies what else the host knew by heart a moment ago, and would need long to work out anew.

import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { constants, type FileHandle, mkdir, open, readdir, readFile, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { deserialize, serialize } from "node:v8";
import { deflateRaw, inflateRaw } from "node:zlib";
import { FRESH_ENDING, renameWhenFree, replaceFile } from "../saved-file";
import { bytesOf, FiledBytes, type PartBytes } from "./part-bytes";

/**
 * Something that has memories to keep. Each is an object of its own and stays as it is; what changes is a new one. Only its
 * packed bytes are replaced, by their place in the file.
 */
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
  /** Beyond this the file is written anew, without the parts that have gone. */
  fileBytes?: number;
}

/** The packed bytes of its parts follow it, since packing them once more would only take time. */
interface Entry {
  mark: RaceMark;
  added: EntryPart[];
  gone: number[];
}

interface EntryPart {
  id: number;
  memory: string;
  place: string | number;
  part: object;
  /** Of its packed bytes, by their names. Files of older versions have them in the part itself. */
  lengths?: Record<string, number>;
}

interface OpenRace {
  path: string;
  /** Where it is until it can take the place of the one before. */
  freshPath?: string;
  /** One for all its time: the host reads from it as well. */
  file?: FileHandle;
  /** What it has, and memory has as well until all news are written. */
  filed: Filed[];
  /** Everything that the file holds. */
  kept: Map<object, number>;
  nextId: number;
  /** What stands behind them was never finished. */
  bytes: number;
}

type Filed = [part: object, bytes: Record<string, FiledBytes>];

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
/** Each piece waits for its turn, and a host that is started again has no time for thousands. */
const UNPACKED_AT_ONCE = 64 * 2 ** 10;
/** Memories have less than a hundred megabytes in it that still count. */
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
  const { folder, memories, followers, saveEveryMs = SAVE_EVERY_MS, fileBytes = FILE_BYTES } = parts;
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
      if (race.bytes > fileBytes && !race.freshPath) race = await writtenAnew(race);
      else await writeNews(race);
      if (race.freshPath) await renameWhenFree(race.freshPath, race.path);
      delete race.freshPath;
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
      const now = some.map((one, at) => ({ ...one, id: own.nextId + at, lengths: lengthsIn(one.part) }));
      const entry: Entry = {
        mark: parts.mark(),
        added: now.map((one) => ({ ...one, part: withoutBytes(one.part) })),
        gone: gone.map((part) => own.kept.get(part)!),
      };
      const bytes = now.flatMap(({ part }) => packedIn(part).map(([, bytes]) => bytesOf(bytes)));
      await write(own, await packed(entry), bytes, now);
      for (const { part, id } of now) own.kept.set(part, id);
      for (const part of gone) own.kept.delete(part);
      own.nextId += now.length;
    }
    for (const [part, bytes] of own.filed.splice(0)) Object.assign(part, bytes);
  }

  async function writtenAnew({ path, file }: OpenRace): Promise<OpenRace> {
    const anew = newRace(path, path + FRESH_ENDING);
    try {
      await writeNews(anew);
    } catch (error) {
      await anew.file?.close().catch(() => {});
      throw error;
    }
    // Nobody reads the old one any more, and Windows replaces no file that is open.
    await file?.close().catch(() => {});
    return anew;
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
    const file = race?.file;
    race = undefined;
    await file?.close().catch(() => {});
  }

  return {
    async open(name, isSameRace) {
      await close();
      const path = join(folder, name + ENDING);
      await removeOldRaces(folder, name + ENDING).catch(() => {});
      const file = await open(path, constants.O_RDWR).catch(() => undefined);
      const found = await readRace(file);
      const { mark } = found;
      const isKnown = mark !== undefined && isSameRace(mark);
      const known = isKnown ? found.parts : [];
      for (const [name, memory] of Object.entries(memories)) {
        memory.takeUp(known.filter((one) => one.memory === name).map(({ part, place }) => [part, place]));
      }
      race = {
        ...newRace(path),
        file,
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

function newRace(path: string, freshPath?: string): OpenRace {
  return { path, freshPath, filed: [], kept: new Map(), nextId: 0, bytes: 0 };
}

/** What has come and gone since the last time. */
function newsOf({ kept }: OpenRace, memories: Record<string, Memory>) {
  const present = new Set<object>();
  const added: Omit<EntryPart, "id">[] = [];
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
  return deserialize(await inflate(content, { chunkSize: UNPACKED_AT_ONCE }));
}

function packedIn(part: object): [name: string, bytes: PartBytes][] {
  return Object.entries(part).filter(([, value]) => ArrayBuffer.isView(value) || value instanceof FiledBytes);
}

function withoutBytes(part: object): object {
  const names = packedIn(part).map(([name]) => name);
  return Object.fromEntries(Object.entries(part).filter(([name]) => !names.includes(name)));
}

function lengthsIn(part: object): Record<string, number> {
  return Object.fromEntries(packedIn(part).map(([name, { length }]) => [name, length]));
}

async function write(race: OpenRace, entry: Buffer, bytes: Uint8Array[], added: EntryPart[]): Promise<void> {
  const length = Buffer.alloc(LENGTH_BYTES);
  length.writeUInt32LE(entry.length);
  const all = Buffer.concat([length, entry, ...bytes]);
  race.file ??= await open(race.freshPath ?? race.path, constants.O_RDWR | constants.O_CREAT, 0o600);
  const { file, bytes: at } = race;
  try {
    await file.truncate(at);
    // A disk that is nearly full takes some of it, and only refuses the rest.
    for (let done = 0; done < all.length; ) {
      done += (await file.write(all, done, all.length - done, at + done)).bytesWritten;
    }
    await file.datasync();
  } catch (error) {
    // The last bytes of a full disk belong to the settings.
    await file.truncate(at).catch(() => {});
    throw error;
  }
  race.filed.push(...filedFrom(file, at + LENGTH_BYTES + entry.length, added));
  race.bytes += all.length;
}

/** Their packed bytes lie one after the other from there on. */
function filedFrom(file: FileHandle, from: number, added: EntryPart[]): Filed[] {
  let next = from;
  return added.map(({ part, lengths = {} }) => {
    const bytes = Object.entries(lengths).map(([name, length]) => {
      next += length;
      return [name, new FiledBytes(file, next - length, length)];
    });
    return [part, Object.fromEntries(bytes)];
  });
}

interface Race {
  parts: EntryPart[];
  mark?: RaceMark;
  nextId: number;
  /** Up to the last entry that is whole: the host may have been killed while it wrote. */
  bytes: number;
}

async function readRace(file: FileHandle | undefined): Promise<Race> {
  const parts = new Map<number, EntryPart>();
  const race: Race = { parts: [], nextId: 0, bytes: 0 };
  if (!file) return race;
  const data = await file.readFile().catch(() => Buffer.alloc(0));
  while (race.bytes + LENGTH_BYTES <= data.length) {
    const from = race.bytes + LENGTH_BYTES;
    const until = from + data.readUInt32LE(race.bytes);
    let entry: Entry;
    try {
      entry = (await unpacked(data.subarray(from, until))) as Entry;
    } catch {
      break;
    }
    const lengths = entry.added.flatMap(({ lengths = {} }) => Object.values(lengths));
    const end = lengths.reduce((sum, length) => sum + length, until);
    if (end > data.length) break;
    for (const [part, bytes] of filedFrom(file, until, entry.added)) Object.assign(part, bytes);
    for (const part of entry.added) parts.set(part.id, part);
    for (const id of entry.gone) parts.delete(id);
    race.nextId = (entry.added.at(-1)?.id ?? race.nextId - 1) + 1;
    race.mark = entry.mark;
    race.bytes = end;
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
