import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { SeasonRace } from "./season";
import { openSeasonBooks, type SeasonBooks } from "./season-books";

let folder: string;
let logged: string[];
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "tarvel-season-"));
  logged = [];
});
afterEach(() => {
  vi.useRealTimers();
  return rm(folder, { recursive: true });
});

const open = (): SeasonBooks => openSeasonBooks(undefined, folder, (line) => logged.push(line));
const league = (SubSessionID: number, more = {}): SessionInfoRecord => ({
  WeekendInfo: { LeagueID: 77, SeasonID: 5, SeriesID: 3, SubSessionID, ...more },
});
const race = (event: number, round: number, ...names: string[]): SeasonRace => ({
  ...{ event, round, track: "Spa", country: "Belgium" },
  classes: [
    {
      id: 1,
      name: "GT",
      drivers: names.map((name, at) => ({
        ...{
          customerId: at + 1,
          name,
          country: "Brazil",
          division: 2,
          carNumber: "07",
          car: "",
          carDesign: "",
        },
      })),
    },
  ],
});

test("a season survives a host that is killed while it writes, and takes each race's newest result", async () => {
  const first = open();
  first.enter(league(1), race(1, 1, "Ann", "Bo"));
  await first.close();

  const second = open();
  second.enter(league(2), race(2, 2, "Bo"));
  second.enter(league(2), race(2, 2, "Bo", 'Ann "Ace"\n'));
  await second.close();
  // What a write leaves behind that was cut short.
  await writeFile(join(folder, "seasons", "league-77-5.json.1234.new"), '{ "name": "", "ra');

  const third = open();
  expect(third.seasonOf(league(3))?.races).toEqual([
    race(1, 1, "Ann", "Bo"),
    race(2, 2, "Bo", 'Ann "Ace"\n'),
  ]);
  await third.close();
});

test.each<[string, object]>([
  ["a saved replay", { SimMode: "replay" }],
  ["an offline race", { SubSessionID: 0 }],
  ["an event without league or series", { LeagueID: 0, SeriesID: 0 }],
  ["numbers that are none", { LeagueID: "../../settings", SeriesID: null }],
])("%s belongs to no season", async (_, weekend) => {
  const books = open();
  expect(books.seasonOf(league(1, weekend))).toBeUndefined();
  books.enter(league(1, weekend), race(1, 1, "Ann"));
  await books.close();
  expect(await readdir(folder)).toEqual([]);
});

test("only the best weeks of a series count", () => {
  expect(open().seasonOf(league(1, { LeagueID: 0 }))?.best).toEqual({ counted: 8, of: 12 });
  expect(open().seasonOf(league(1))?.best).toBeUndefined();
});

test.each([
  ["half a file", '{ "races": [', "JSON"],
  [
    "a wrong field",
    '{ "races": [{ "round": 1, "track": "Spa", "classes": [{ "id": "GT" }] }] }',
    'classes no. 1, has a wrong "id"',
  ],
])("%s is named and kept aside, and other seasons are not affected", async (_, text, fault) => {
  const seasons = join(folder, "seasons");
  await mkdir(seasons);
  await writeFile(join(seasons, "league-77-5.json"), text);
  const books = open();
  expect(books.seasonOf(league(1))?.races).toEqual([]);
  books.enter(league(1), race(1, 1, "Ann"));
  books.enter(league(1, { LeagueID: 78 }), race(1, 1, "Bo"));
  await books.close();
  expect(logged).toHaveLength(1);
  expect(logged[0]).toContain(fault);
  const files = (await readdir(seasons)).sort();
  expect(files).toEqual([expect.stringMatching(/damaged/), "league-77-5.json", "league-78-5.json"]);
  expect(await readFile(join(seasons, files[0]!), "utf8")).toBe(text);
});

test("a damaged season that can't be kept aside is left alone, and the race goes on without it", async () => {
  const path = join(folder, "seasons", "league-77-5.json");
  vi.useFakeTimers({ toFake: ["Date"], now: 1000 });
  // Another program may hold the file; here its place is taken.
  await mkdir(path.replace(".json", ".damaged-1000.json"), { recursive: true });
  await writeFile(path, "half a file");
  const books = open();
  expect(books.seasonOf(league(1))).toBeUndefined();
  books.enter(league(1), race(1, 1, "Ann"));
  await books.close();
  expect(await readFile(path, "utf8")).toBe("half a file");
  expect(logged).toHaveLength(1);
});
