// The file of one race. Most of a race never changes again, so its file only grows, and says which of its parts have gone. Once the
// file has their packed bytes, memory has them no more.

import { randomUUID } from "node:crypto";
import { constants, open, rm, stat } from "node:fs/promises";
import { serialize } from "node:v8";
import { crc32 } from "node:zlib";
import type { PcMoment } from "../pc-clock";
import { FRESH_ENDING, renameWhenFree } from "../saved-file";
import { type ByteSource, FiledBytes, type PartBytes, unlessLost } from "./part-bytes";
import { HEAD_BYTES, nextSeal, sealed, unsealed } from "./sealed";

/** When something was kept, also by the race's clock. */
export interface RaceMark extends PcMoment {
  eventId: number;
  sessionNum: number;
  sessionTime: number;
}

/** The packed bytes of its parts follow it, since packing them once more would only take time. */
interface Entry {
  mark: RaceMark;
  added: EntryPart[];
  gone: number[];
}

export interface PresentPart {
  memory: string;
  place: string | number;
  part: object;
}

interface NumberedPart extends PresentPart {
  id: number;
}

interface EntryPart extends NumberedPart {
  /** Of its packed bytes, by their names. */
  lengths: Record<string, number>;
  checksums: Record<string, number>;
}

/** All that is worth keeping at one moment, however long the disk takes to write it. */
export interface Present {
  mark: RaceMark;
  parts: PresentPart[];
}

/** How far the file has been written. */
interface Written {
  nextId: number;
  /** What stands behind them was never finished. */
  bytes: number;
  /** How its last entry begins: the file is known by it when it has to be opened again. */
  last: { at: number; head: Buffer };
}

export interface WrittenRace extends Written {
  path: string;
  isSameRace(last: RaceMark): boolean;
  /** Beyond this it is written anew, without the parts that have gone. */
  fileBytes: number;
  /** Where it is until it can take the place of the one before. */
  freshPath?: string | undefined;
  /** The host reads from it as well. */
  source?: ByteSource | undefined;
  /** Of the race with which a saved replay begins, until its own file has what was found there. */
  begun?: ByteSource | undefined;
  /** It takes what is written. After a fault, or if it was only read so far, it has to be opened again. */
  isWritable: boolean;
  /** Nobody knows yet what is there. Whatever comes now belongs behind it. */
  isUnread: boolean;
  /** The host began without what was found there later. */
  isFoundLate: boolean;
  /** What it has, and memory has as well until all news are written. */
  filed: Filed[];
  /** Everything that the file holds. */
  kept: Map<object, number>;
}

type Filed = [part: object, bytes: Record<string, FiledBytes>];

/** Under a megabyte: writing them down must not hold up a frame, however much has gathered while the disk was full. */
const PARTS_AT_ONCE = 12;
const NOTHING_WRITTEN: Written = { nextId: 0, bytes: 0, last: { at: 0, head: Buffer.alloc(0) } };

/** Nothing is read or written yet. */
export function raceAt(path: string, isSameRace: WrittenRace["isSameRace"], fileBytes: number): WrittenRace {
  return {
    path,
    isSameRace,
    fileBytes,
    isWritable: false,
    isUnread: true,
    isFoundLate: false,
    filed: [],
    kept: new Map(),
    ...NOTHING_WRITTEN,
  };
}

/** What was kept of this race. It may lie on a disk that can only be read. */
export async function readKept(race: WrittenRace): Promise<PresentPart[]> {
  race.source = { handle: await open(race.path, "r") };
  const known = await readBehind(race, race.source);
  race.kept = new Map(known.map(({ part, id }) => [part, id]));
  return known;
}

/** A file of its own for what another one has. */
export async function beginWith(race: WrittenRace, path: string): Promise<PresentPart[]> {
  const source: ByteSource = { handle: await open(path, "r") };
  race.begun = source;
  source.content = await source.handle.readFile();
  return (await readRace(source, source.content as Buffer)).parts;
}

/** Into memory again, where its parts find their bytes. */
export async function readAll({ source, bytes }: WrittenRace): Promise<void> {
  const content = Buffer.alloc(bytes);
  for (let at = 0; at < bytes; ) {
    const { bytesRead } = await source!.handle.read(content, at, bytes - at, at);
    if (bytesRead === 0) return;
    at += bytesRead;
  }
  source!.content = content;
}

/** What is new goes behind the rest, if that is still there. */
export async function writePresent(race: WrittenRace, now: Present): Promise<void> {
  if (!(await isThere(race)) && !(await openAgain(race))) await writeAnew(race, now);
  else if (race.bytes <= race.fileBytes || race.freshPath) await writeNews(race, now);
  else await writeAnew(race, now).catch(() => goOnBehind(race, now));
  if (race.freshPath) await renameWhenFree(race.freshPath, race.path);
  race.freshPath = undefined;
  await closeBegun(race);
}

/** For as long as all of the race is read once more, it is read from memory. */
export function leaveMemory({ source, begun }: WrittenRace): void {
  for (const each of [source, begun]) if (each) each.content = undefined;
}

export async function closeBegun(race: WrittenRace): Promise<void> {
  const { begun } = race;
  race.begun = undefined;
  await begun?.handle.close().catch(() => {});
}

async function writeAnew(race: WrittenRace, now: Present): Promise<void> {
  const freshPath = `${race.path}.${randomUUID()}${FRESH_ENDING}`;
  const anew = { ...raceAt(race.path, race.isSameRace, race.fileBytes), freshPath };
  try {
    await openAgain(anew);
    await writeNews(anew, now);
  } catch (error) {
    await anew.source?.handle.close().catch(() => {});
    await rm(freshPath, { force: true }).catch(() => {});
    // Its own name would make each attempt another reason.
    (error as Error).message = (error as Error).message.replace(freshPath, race.path);
    throw error;
  }
  const { source } = race;
  Object.assign(race, anew);
  // Nobody reads the old one any more, and Windows replaces no file that is open.
  await source?.handle.close().catch(() => {});
}

/** The disk has no room for two of them. It may have once the file has grown by another quarter. */
function goOnBehind(race: WrittenRace, now: Present): Promise<void> {
  race.fileBytes = race.bytes * 1.25;
  return writeNews(race, now);
}

/** Goes on behind what the file has of this race, and answers that. Another race makes way. */
async function readBehind(race: WrittenRace, source: ByteSource): Promise<EntryPart[]> {
  source.content = await source.handle.readFile();
  const { parts, mark, ...written } = await readRace(source, source.content as Buffer);
  race.isUnread = false;
  if (!mark || !race.isSameRace(mark)) return [];
  Object.assign(race, written);
  return parts;
}

/** Somebody may have deleted it, cut it off, or put an older copy in its place. */
async function isThere({ source, isWritable, freshPath, path, bytes }: WrittenRace): Promise<boolean> {
  if (!source || !isWritable) return false;
  const files = await Promise.all([source.handle.stat(), stat(freshPath ?? path)]).catch(() => undefined);
  return files !== undefined && files[0].ino === files[1].ino && files[1].size >= bytes;
}

/** A drive that was unplugged needs another handle. False if the file is no longer the one that was written. */
async function openAgain(race: WrittenRace): Promise<boolean> {
  const handle = await open(race.freshPath ?? race.path, constants.O_RDWR | constants.O_CREAT, 0o600);
  try {
    if (race.isUnread) race.isFoundLate = (await readBehind(race, { handle })).length > 0;
    const head = Buffer.alloc(race.last.head.length);
    await handle.read(head, 0, head.length, race.last.at);
    const { size } = await handle.stat();
    race.isWritable = size >= race.bytes && head.equals(race.last.head);
  } finally {
    if (!race.isWritable) await handle.close();
  }
  if (!race.isWritable) return false;
  const before = race.source?.handle;
  race.source ??= { handle };
  race.source.handle = handle;
  await before?.close().catch(() => {});
  return true;
}

async function writeNews(race: WrittenRace, { parts, mark }: Present): Promise<void> {
  const present = new Set(parts.map(({ part }) => part));
  const added = parts.filter(({ part }) => !race.kept.has(part));
  const gone = [...race.kept.keys()].filter((part) => !present.has(part));
  do {
    const some = added.splice(0, PARTS_AT_ONCE).map((one, at) => ({ ...one, id: race.nextId + at }));
    await append(race, { mark, added: some, gone: gone.map((part) => race.kept.get(part)!) });
    for (const { part, id } of some) race.kept.set(part, id);
    for (const part of gone.splice(0)) race.kept.delete(part);
    race.nextId += some.length;
  } while (added.length > 0);
  for (const [part, bytes] of race.filed.splice(0)) refile(part, bytes);
}

async function append(
  race: WrittenRace,
  { mark, added, gone }: Omit<Entry, "added"> & { added: NumberedPart[] },
): Promise<void> {
  const loaded = await Promise.all(added.map(({ part }) => loadedBytesOf(part)));
  const found = added.flatMap((one, at) => (loaded[at] ? [{ one, bytes: loaded[at] }] : []));
  const entry: Entry = { mark, added: found.map(({ one, bytes }) => withoutBytes(one, bytes)), gone };
  const head = await sealed(serialize(entry));
  const all = Buffer.concat([head, ...found.flatMap(({ bytes }) => Object.values(bytes))]);
  const { source, bytes: at } = race;
  const { handle } = source!;
  try {
    await handle.truncate(at);
    // A disk that is nearly full takes some of it, and only refuses the rest.
    for (let done = 0; done < all.length; ) {
      done += (await handle.write(all, done, all.length - done, at + done)).bytesWritten;
    }
    await handle.datasync();
  } catch (error) {
    race.isWritable = false;
    // The last bytes of a full disk belong to the settings.
    await handle.truncate(at).catch(() => {});
    throw error;
  }
  const filed = filedFrom(source!, at + head.length, entry.added);
  race.filed.push(...found.map(({ one }, place): Filed => [one.part, filed[place]!]));
  race.last = { at, head: Buffer.from(head.subarray(0, HEAD_BYTES)) };
  race.bytes += all.length;
}

type Loaded = Record<string, Uint8Array>;

/** Nothing where the disk has lost them. */
async function loadedBytesOf(part: object): Promise<Loaded | undefined> {
  const packed = Object.entries(part).filter(
    (entry): entry is [string, PartBytes] => ArrayBuffer.isView(entry[1]) || entry[1] instanceof FiledBytes,
  );
  const loading = packed.map(async ([name, bytes]) => [
    name,
    bytes instanceof FiledBytes ? await bytes.load() : bytes,
  ]);
  return Promise.all(loading).then(Object.fromEntries, () => undefined);
}

function withoutBytes(one: NumberedPart, bytes: Loaded): EntryPart {
  const ofEach = (measure: (bytes: Uint8Array) => number) =>
    Object.fromEntries(Object.entries(bytes).map(([name, its]) => [name, measure(its)]));
  const others = Object.entries(one.part).filter(([name]) => !Object.hasOwn(bytes, name));
  return {
    ...one,
    part: Object.fromEntries(others),
    lengths: ofEach(({ length }) => length),
    checksums: ofEach((its) => crc32(its)),
  };
}

/** Their packed bytes lie one after the other from there on. */
function filedFrom(source: ByteSource, from: number, added: EntryPart[]): Record<string, FiledBytes>[] {
  let next = from;
  return added.map(({ lengths, checksums }) => {
    const bytes = Object.entries(lengths).map(([name, length]) => {
      next += length;
      return [name, new FiledBytes(source, next - length, length, checksums[name]!)];
    });
    return Object.fromEntries(bytes);
  });
}

interface Race extends Written {
  parts: EntryPart[];
  mark?: RaceMark;
}

/** All that is still as it was written: the host may have been killed while it wrote, and disks forget. */
async function readRace(source: ByteSource, data: Buffer): Promise<Race> {
  const parts = new Map<number, EntryPart>();
  const race: Race = { parts: [], ...NOTHING_WRITTEN };
  for (let at = 0; at >= 0 && at < data.length; ) {
    const found = await unsealed(data, at);
    if (!found) {
      at = nextSeal(data, at);
      continue;
    }
    const { until } = found;
    const entry = found.content as Entry;
    const lengths = entry.added.flatMap(({ lengths }) => Object.values(lengths));
    const end = lengths.reduce((sum, length) => sum + length, until);
    if (end > data.length) break;
    const filed = filedFrom(source, until, entry.added);
    for (const [place, one] of entry.added.entries()) {
      const isWhole = unlessLost(() => Object.values(filed[place]!).map((bytes) => bytes.read()));
      if (isWhole) parts.set(one.id, { ...one, part: Object.assign(one.part, filed[place]) });
    }
    for (const id of entry.gone) parts.delete(id);
    race.nextId = (entry.added.at(-1)?.id ?? race.nextId - 1) + 1;
    race.mark = entry.mark;
    race.last = { at, head: Buffer.from(data.subarray(at, at + HEAD_BYTES)) };
    race.bytes = end;
    at = end;
  }
  race.parts = [...parts.values()];
  return race;
}

/** What a replay is showing stays in memory, though its place in the file has changed. */
function refile(part: object, bytes: Record<string, FiledBytes>): void {
  for (const [name, filed] of Object.entries(bytes)) filed.takeOver((part as Record<string, unknown>)[name]);
  Object.assign(part, bytes);
}
