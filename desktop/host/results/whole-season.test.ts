// A league's whole season, driven race by race, beside a sheet that was reckoned by hand. All graphics have to agree with it.

import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type {
  CeremonyContent,
  ChampionshipRow,
  ChampionshipShow,
  LivePointsModel,
  PointsByRoundShow,
  RaceResultsShow,
} from "../../../contract/feed";
import {
  disqualified,
  driveRace,
  editSeason,
  type LeagueDriver,
  openLeagueHost,
  type WrittenDriver,
} from "../../../tests/support/league";

/** The simulator numbers one of the namesakes. Gus, Ana and Lou are made up by it, and numbered by their cars. */
const DRIVERS = {
  Ann: { UserName: "Ann Berg", UserID: 101, CarNumber: "1" },
  Jim: { UserName: "Jim Ostler", UserID: 102, CarNumber: "2" },
  Jim7: { UserName: "Jim Ostler7", UserID: 103, CarNumber: "3" },
  Cy: { UserName: "Cy White", UserID: 104, CarNumber: "4" },
  Di: { UserName: "Di Dorn", UserID: 105, CarNumber: "5" },
  Gus: { UserName: "Gus Wester", CarIsAI: 1, CarNumber: "6" },
  Ana: { UserName: "Ana Ruiz", CarIsAI: 1, CarNumber: "7" },
  Lou: { UserName: "Lou Pask", CarIsAI: 1, CarNumber: "8" },
};
type Name = keyof typeof DRIVERS;

const SEASON = {
  points: [10, 8, 6, 5, 4, 3, 2],
  countedRounds: 5,
  calendar: [
    { round: 1, track: "Spa" },
    { round: 2, track: "Spa" },
    { round: 3, track: "Monza", races: 2 },
    { round: 4, track: "Imola" },
    { round: 5, track: "Silverstone" },
    { round: 6, track: "Suzuka", races: 2 },
    { round: 7, track: "Sebring" },
    { round: 8, track: "Spa" },
  ],
};

interface Race {
  event: number;
  /** As they cross the line. */
  driven: string;
}

interface Round {
  evening: string;
  track: string;
  races: Race[];
  /** What the operator changes in the file afterwards. */
  decide?(drivers: WrittenDriver[]): void;
  /** The race of this event was stopped. */
  voided?: number;
  /** The last race, as everybody has to show it: who is disqualified stands last, in brackets. */
  result: string;
  pointsOfRace: number[];
  /** Place, driver, points, and what he needs to gain a place. */
  table: string[];
}

const ROUNDS: Round[] = [
  {
    evening: "2026-03-01",
    track: "Spa",
    races: [{ event: 1, driven: "Ann Jim Jim7 Cy Di" }],
    result: "Ann Jim Jim7 Cy Di",
    pointsOfRace: [10, 8, 6, 5, 4],
    table: ["1 Ann 10 -", "2 Jim 8 3", "3 Jim7 6 3", "4 Cy 5 2", "5 Di 4 2"],
  },
  {
    evening: "2026-03-08",
    track: "Spa",
    races: [{ event: 2, driven: "Jim Ann Cy Jim7 Di" }],
    // Jim7 and Cy change places.
    decide: (drivers) => void drivers.splice(2, 2, drivers[3]!, drivers[2]!),
    result: "Jim Ann Jim7 Cy Di",
    pointsOfRace: [10, 8, 6, 5, 4],
    // A win and a second place each.
    table: ["1 Jim 18 -", "1 Ann 18 -", "3 Jim7 12 7", "4 Cy 10 3", "5 Di 8 3"],
  },
  {
    evening: "2026-03-15",
    track: "Monza",
    // While the second race is on, the simulator disqualifies the winner of the first.
    races: [
      { event: 3, driven: "Di Ann Jim Jim7 Cy" },
      { event: 3, driven: "Cy Jim7 Di Ann Jim" },
    ],
    result: "Cy Jim7 Di Ann Jim",
    pointsOfRace: [10, 8, 6, 5, 4],
    table: ["1 Ann 33 -", "2 Jim 30 4", "3 Jim7 26 5", "4 Cy 25 2", "5 Di 14 12"],
  },
  {
    evening: "2026-03-22",
    track: "Imola",
    races: [{ event: 4, driven: "Gus Ann Ana Jim Cy Jim7 Di" }],
    result: "Gus Ann Ana Jim Cy Jim7 Di",
    pointsOfRace: [10, 8, 6, 5, 4, 3, 2],
    // Cy has won a race.
    table: ["1 Ann 41 -", "2 Jim 35 7", "3 Cy 29 7", "4 Jim7 29 1", "5 Di 16 14", "6 Gus 10 7", "7 Ana 6 5"],
  },
  {
    evening: "2026-03-29",
    track: "Silverstone",
    races: [{ event: 5, driven: "Ann Cy Jim Di Jim7" }],
    decide: ([winner]) => void Object.assign(winner!, { result: "DSQ" }),
    result: "Cy Jim Di Jim7 (Ann)",
    pointsOfRace: [10, 8, 6, 5, 0],
    // From here on, a new round replaces the worst one.
    table: ["1 Jim 43 -", "2 Ann 41 3", "3 Cy 39 7", "4 Jim7 34 9", "5 Di 22 15", "6 Gus 10 13", "7 Ana 6 5"],
  },
  {
    evening: "2026-04-05",
    track: "Suzuka",
    races: [
      { event: 6, driven: "Jim7 Jim Ann Cy Di" },
      { event: 7, driven: "Cy Ann Jim7 Jim Di" },
    ],
    result: "Cy Ann Jim7 Jim Di",
    pointsOfRace: [10, 8, 6, 5, 4],
    // Two wins would replace two rounds of 8 points, and leave Jim one short of Ann.
    table: ["1 Ann 55 -", "2 Jim 51 -", "3 Cy 50 7", "4 Jim7 47 9", "5 Di 28 -", "6 Gus 10 19", "7 Ana 6 5"],
  },
  {
    evening: "2026-04-12",
    track: "Sebring",
    races: [
      { event: 8, driven: "Jim Jim7 Ann Cy Di" },
      { event: 9, driven: "Di Cy Ann Jim7 Jim" },
    ],
    voided: 8,
    result: "Di Cy Ann Jim7 Jim",
    pointsOfRace: [10, 8, 6, 5, 4],
    table: ["1 Ann 55 -", "2 Cy 53 8", "3 Jim 51 -", "4 Jim7 47 10", "5 Di 34 -", "6 Gus 10 -", "7 Ana 6 5"],
  },
  {
    evening: "2026-04-19",
    track: "Spa",
    // Lou has the car, and so the number, that Gus had.
    races: [{ event: 10, driven: "Ann Jim7 Jim Cy Di Lou" }],
    result: "Ann Jim7 Jim Cy Di Lou",
    pointsOfRace: [10, 8, 6, 5, 4, 3],
    table: [
      "1 Ann 57 -",
      "2 Cy 53 -",
      "3 Jim 51 -",
      "4 Jim7 50 -",
      "5 Di 34 -",
      "6 Gus 10 -",
      "7 Ana 6 -",
      "8 Lou 3 -",
    ],
  },
];

let folder: string;
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["performance", "Date"] });
  folder = await mkdtemp(join(tmpdir(), "tarvel-season-"));
});
afterAll(async () => {
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

const nameOf = ({ name }: { name: string }) =>
  (Object.keys(DRIVERS) as Name[]).find((key) => DRIVERS[key].UserName === name);

/** Everybody has his own car, in whatever order they arrive. */
function raceOf({ event, driven }: Race, { track, evening }: Round) {
  // Cy has a new number from the fifth evening on.
  const cy = { ...DRIVERS.Cy, CarNumber: evening > "2026-03-25" ? "44" : "4" };
  const drivers: Record<Name, LeagueDriver> = { ...DRIVERS, Cy: cy };
  const order = (driven.split(" ") as Name[]).map((name) => drivers[name]);
  return { event, track, order, entries: Object.values(drivers).filter((driver) => order.includes(driver)) };
}

const tableOf = (rows: readonly ChampionshipRow[]) =>
  rows.map((row) => `${row.rank} ${nameOf(row)} ${row.points} ${row.minToGain ?? "-"}`);

test("all tables agree with a sheet that was reckoned by hand, after every round", async () => {
  let host = await openLeagueHost(folder);
  for (const round of ROUNDS) {
    vi.setSystemTime(new Date(`${round.evening}T21:00:00`));
    const [first, second] = round.races.map((race) => raceOf(race, round));
    let driven = driveRace(host, first!);
    await host.books.close();
    if (second) {
      const { results } = driven;
      const winner = results.ResultsPositions![0]!.CarIdx!;
      const isSameEvent = second.event === first!.event;
      driven = driveRace(host, {
        ...second,
        before: isSameEvent ? [[results], [disqualified(results, winner)]] : undefined,
      });
      await host.books.close();
    }
    const { decide, voided } = round;
    await editSeason(folder, (season) => {
      if (round === ROUNDS[0]) Object.assign(season, SEASON);
      decide?.(season.races.at(-1)!.classes[0]!.drivers);
      for (const race of season.races) if (race.event === voided) Object.assign(race, { void: true });
    });
    if (round.track === "Silverstone") host = await openLeagueHost(folder);
    vi.advanceTimersByTime(1001);
    driven.again(host);
    await host.books.close();
    driven.again(host);

    const [{ pages, featured }] = host.show<ChampionshipShow>("championship") as [ChampionshipShow];
    const [rows] = pages!;
    expect(tableOf(rows!), `championship after ${round.evening}`).toEqual(round.table);
    const cy = rows!.find((row) => nameOf(row) === "Cy")!;
    expect(cy.carNumber).toBe(round.evening > "2026-03-25" ? "44" : "4");
    expect(featured).toEqual(rows![0]);

    const [{ rounds, drivers }] = host.show<PointsByRoundShow>("pointsbyround") as [PointsByRoundShow];
    expect(rounds!.filter(({ isPending }) => !isPending)).toHaveLength(ROUNDS.indexOf(round) + 1);
    for (const { customerId, name, rank, points, scores } of drivers!) {
      expect(rows!.find((row) => row.name === name)).toMatchObject({ customerId, rank, points });
      const counting = scores.filter(({ state }) => state === "scored");
      expect(counting.reduce((sum, score) => sum + score.points, 0)).toBe(points);
    }

    const [live] = host.show<LivePointsModel>("livepoints");
    expect(live!.rows!.map(({ rank, name, totalPoints }) => [rank, name, totalPoints])).toEqual(
      rows!.slice(0, 4).map(({ rank, name, points }) => [rank, name, points]),
    );

    const result = host.show<RaceResultsShow>("raceresults")[0]!.pages![0]!;
    const told = result.map((row) => (row.cells[1]!.text === "DSQ" ? `(${nameOf(row)})` : nameOf(row)));
    expect(told.join(" ")).toBe(round.result);
    expect(result.map(({ cells }) => Number(cells.at(-1)!.text))).toEqual(round.pointsOfRace);
    const times = result.map(({ cells }) => cells[1]!.text);
    const gaps = times.filter((text) => /^\+[\d.]+$/.test(text)).map(Number);
    expect(gaps, "nobody is closer than whoever stands before him").toEqual(
      gaps.toSorted((one, other) => one - other),
    );
    const podium = host.show<CeremonyContent>("podium")[0]!.drivers.map(({ name }) => name);
    // The simulator's number must not be signed by the winner.
    expect(podium).toEqual(result.slice(0, 3).map(({ name }) => name.replace(/\d/, "")));
  }

  // Somebody looks at the first race of that double evening again.
  const [, before, evening] = ROUNDS;
  driveRace(host, { ...raceOf(evening!.races[0]!, evening!), simMode: "replay" }, 20);
  const [{ pages, round }] = host.show<ChampionshipShow>("championship") as [ChampionshipShow];
  expect({ round, table: tableOf(pages![0]!) }).toEqual({ round: 2, table: before!.table });
  await host.books.close();
});
