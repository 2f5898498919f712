// Seasons in which anything may happen that happens in a league. What everybody has to show follows from a plain list of the races.

import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type {
  CeremonyContent,
  ChampionshipShow,
  PointsByRoundShow,
  RaceResultsShow,
} from "../../../contract/feed";
import {
  disqualified,
  driveRace,
  editSeason,
  type LeagueDriver,
  openLeagueHost,
  type WrittenRace,
} from "../../../tests/support/league";
import { randomFrom } from "../simulator/weekend/random";

const CLASSES = [
  { CarClassShortName: "LMP2", CarClassEstLapTime: 18, drivers: ["Cy White", "Di Dorn", "Eve Lee", "Bot 1"] },
  {
    CarClassShortName: "GT3 Class",
    CarClassEstLapTime: 20,
    drivers: ["Ann Berg", "Jim Ostler", "Jim Ostler7", "Bot 2"],
  },
];
const TRACKS = ["Spa", "Monza", "Imola"];
const POINTS = [25, 18, 15, 12];
const COUNTED_ROUNDS = 3;

/** One class of a race. */
interface Result {
  event: number;
  session: number;
  round: number;
  className: string;
  placed: string[];
  disqualified: string[];
  isVoid?: boolean;
}

let folder: string;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["performance", "Date"] });
  folder = await mkdtemp(join(tmpdir(), "tarvel-season-"));
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

test.each(Array.from({ length: 8 }, (_, at) => at + 1))("season %i", async (seed) => {
  const random = randomFrom(seed);
  const below = (end: number) => Math.floor(random() * end);
  const oneOf = <Item>(items: readonly Item[]) => items[below(items.length)]!;
  const shuffled = <Item>(items: readonly Item[]) =>
    items
      .map((item) => ({ item, at: random() }))
      .toSorted((one, other) => one.at - other.at)
      .map(({ item }) => item);

  const given: { name: string; points: number }[] = [];
  let results: Result[] = [];
  let host = await openLeagueHost(folder);
  let event = 0;

  const counting = () => results.filter(({ isVoid }) => !isVoid);

  /** Somebody changes his car, the simulator numbers classes anew, and each of them drives on whatever track. */
  function newEntries(): LeagueDriver[] {
    const drivers = CLASSES.flatMap(({ drivers, ...carClass }, at) =>
      drivers.map((UserName) => ({
        ...carClass,
        UserName,
        CarNumber: String(1 + below(99)),
        CarClassID: 100 * (event + 1) + at,
        ...(UserName.startsWith("Bot")
          ? { CarIsAI: 1 }
          : { UserID: 100 * (at + 1) + drivers.indexOf(UserName) }),
      })),
    );
    return shuffled(drivers);
  }

  function note(order: readonly LeagueDriver[], session: number, round: number): void {
    for (const { CarClassShortName: className } of CLASSES) {
      const placed = order
        .filter((each) => each.CarClassShortName === className)
        .map((each) => each.UserName);
      results.push({ event, session, round, className, placed, disqualified: [] });
    }
  }

  /** With names alone, and classes as the league calls them. */
  const byHand = ({ round, track, classes }: WrittenRace): WrittenRace => ({
    round,
    track,
    classes: classes.map(({ name, drivers }) => ({
      name: name.replace("3 Class", ""),
      drivers: drivers.map((driver) => ({ name: driver.name.toUpperCase() })),
    })),
  });

  function disqualify(result: Result, name: string): void {
    result.placed = result.placed.filter((each) => each !== name);
    result.disqualified.push(name);
  }

  for (let evening = 0; evening < 5; evening++) {
    vi.setSystemTime(new Date(2026, 2, 1 + 7 * evening, 21));
    const track = oneOf(TRACKS);
    const round = 1 + Math.max(0, ...counting().map((result) => result.round));
    event++;
    let race = { event, track, entries: newEntries(), order: [] as LeagueDriver[] };
    race.order = shuffled(race.entries);
    let driven = driveRace(host, race);
    note(race.order, 0, round);
    await host.books.close();

    const isSameEvent = random() < 0.5;
    if (random() < 0.5) {
      const first = driven.results;
      const late = below(race.entries.length);
      if (isSameEvent) {
        const { UserName } = race.entries[late]!;
        disqualify(results.findLast(({ placed }) => placed.includes(UserName))!, UserName);
      } else event++;
      const entries = isSameEvent ? race.entries : newEntries();
      race = { event, track, entries, order: shuffled(entries) };
      const before = isSameEvent ? ([[first], [disqualified(first, late + 1)]] as const) : undefined;
      driven = driveRace(host, { ...race, before });
      note(race.order, isSameEvent ? 1 : 0, round);
      await host.books.close();
    }

    // What the operator does with the last race, and then what the stewards say of any.
    const isLast = (each: { event?: number; session?: number }) =>
      each.event === event && each.session === results.at(-1)!.session;
    const deed = oneOf(["nothing", "nothing", "swap", "void", "takeOut", "byHand"]);
    const ofLast = results.filter(isLast);
    await editSeason(folder, (season) => {
      Object.assign(season, { countedRounds: COUNTED_ROUNDS });
      season.corrections ??= [];
      const written = season.races.find(isLast)!;
      if (deed === "void") Object.assign(written, { void: true });
      if (deed === "takeOut") season.races = season.races.filter((each) => each !== written);
      if (deed === "byHand") season.races[season.races.indexOf(written)] = byHand(written);
      if (deed !== "swap") return;
      for (const { drivers } of written.classes) drivers.unshift(drivers.splice(1, 1)[0]!);
    });
    if (deed === "void") for (const result of ofLast) result.isVoid = true;
    if (deed === "takeOut") results = results.filter((each) => !ofLast.includes(each));
    if (deed === "swap") for (const { placed } of ofLast) placed.unshift(placed.splice(1, 1)[0]!);
    const tonight = counting().filter((each) => each.round === round);
    const decisions = shuffled(["place", "disqualified", "points", "none"] as const).slice(0, 2);
    for (const kind of tonight.length > 0 && deed !== "byHand" ? decisions : []) {
      const result = oneOf(tonight);
      const name = oneOf(result.placed);
      const racesThen = [...new Set(tonight.map((each) => `${each.event} ${each.session}`))];
      const about = { round, race: 1 + racesThen.indexOf(`${result.event} ${result.session}`), driver: name };
      const place = 1 + below(result.placed.length);
      if (kind === "place") {
        result.placed = result.placed.filter((each) => each !== name);
        result.placed.splice(place - 1, 0, name);
      }
      if (kind === "disqualified") disqualify(result, name);
      if (kind === "points") given.push({ name, points: -place });
      const what = {
        place: { place },
        disqualified: { disqualified: true },
        points: { points: -place },
        none: undefined,
      }[kind];
      if (what) await editSeason(folder, (season) => void season.corrections!.push({ ...about, ...what }));
    }
    if (random() < 0.3) host = await openLeagueHost(folder);
    vi.advanceTimersByTime(1001);
    driven.again(host);
    await host.books.close();
    driven.again(host);
    if (counting().length > 0) check(`evening ${evening + 1}, ${deed}`, ofLast, race.entries);
  }
  await host.books.close();

  /** `last` is the race that has just been driven, and `entries` are its cars. */
  function check(story: string, last: readonly Result[], entries: readonly LeagueDriver[]): void {
    const tables = host.show<ChampionshipShow>("championship").map(({ pages }) => pages![0]!);
    const byRound = host.show<PointsByRoundShow>("pointsbyround");
    const results = host.show<RaceResultsShow>("raceresults").map(({ pages }) => pages![0]!);
    const inTower = host.tower().map((carIdx) => entries[carIdx - 1]!.UserName);
    const outOfAll = last.flatMap((result) => result.disqualified);
    expect(new Set(inTower.slice(inTower.length - outOfAll.length)), story).toEqual(new Set(outOfAll));

    for (const [at, { CarClassShortName, drivers }] of CLASSES.entries()) {
      const own = counting().filter(({ className }) => className === CarClassShortName);
      const rows = tables[at]!;
      const totals = drivers.map((name): [string, number] => [name, totalOf(name, own)]);
      expect(new Map(rows.map(({ name, points }) => [name, points])), story).toEqual(new Map(totals));
      for (const { rank, points } of rows) {
        const better = totals.filter(([, total]) => total > points).length;
        const equal = totals.filter(([, total]) => total === points).length;
        expect(rank, story).toBeGreaterThan(better);
        expect(rank, story).toBeLessThanOrEqual(better + equal);
      }
      for (const { name, rank, points, scores } of byRound[at]!.drivers!) {
        expect(rows.find((row) => row.name === name)).toMatchObject({ rank, points });
        const scored = scores.filter(({ state }) => state === "scored");
        expect(
          scored.reduce((sum, score) => sum + score.points, 0),
          story,
        ).toBe(points);
      }

      const { placed, disqualified: out } = last.find(({ className }) => className === CarClassShortName)!;
      const shown = results[at]!.map(({ name, cells }) => ({ name, isOut: cells[1]!.text === "DSQ" }));
      const namesOf = (areOut: boolean) =>
        shown.filter(({ isOut }) => isOut === areOut).map(({ name }) => name);
      expect(namesOf(false), story).toEqual(placed);
      expect(new Set(namesOf(true)), story).toEqual(new Set(out));
      expect(
        inTower.filter((name) => placed.includes(name)),
        story,
      ).toEqual(placed);
    }
    // The first car is on camera.
    const { placed } = last.find(({ className }) => className === entries[0]!.CarClassShortName)!;
    if (placed.length < 3) return;
    const podium = host.show<CeremonyContent>("podium")[0]!.drivers.map(({ name }) => name);
    expect(podium, story).toEqual(placed.slice(0, 3).map((name) => name.replace(/ ?\d/, "")));
  }

  function totalOf(name: string, own: readonly Result[]): number {
    const rounds = new Map<number, number>();
    for (const { round, placed } of own) {
      rounds.set(round, (rounds.get(round) ?? 0) + (POINTS[placed.indexOf(name)] ?? 0));
    }
    const best = [...rounds.values()].sort((one, other) => other - one).slice(0, COUNTED_ROUNDS);
    const penalties = given.filter((each) => each.name === name).map(({ points }) => points);
    return [...best, ...penalties].reduce((sum, points) => sum + points, 0);
  }
});
