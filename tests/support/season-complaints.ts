// Where the graphics of a league say something else than the sheet on which somebody has reckoned its season.

import type {
  CeremonyContent,
  ChampionshipShow,
  LivePointsModel,
  PointsByRoundShow,
  RaceResultsShow,
  StandingsDriver,
} from "../../contract/feed";
import type { LeagueDriver, LeagueHost } from "./league";
import { type Driver, firstNameOf } from "./season-members";
import type { Result, Sheet } from "./season-sheet";

export interface Evening {
  /** By their cars. The first one is on camera. */
  drivers: readonly Driver[];
  entries: ReadonlyMap<Driver, LeagueDriver>;
  /** Of its newest race. */
  results: readonly Result[];
}

/** Each class has its own. */
type OfClass<Show> = Show & { carClassId?: number };

export function wrongTables(host: LeagueHost, evening: Evening, sheet: Sheet): string[] {
  const { results, entries } = evening;
  const onTable = results.flatMap((result) => {
    const { table, placed, disqualified } = result;
    const { CarClassID } = entries.get([...placed, ...disqualified][0]!)!;
    const ofClass = <Show>(shows: OfClass<Show>[]) =>
      shows.find(({ carClassId }) => carClassId === CarClassID);
    const hasCounted = sheet.counting().some((each) => each.table === table);
    return [
      ...(hasCounted ? wrongStandings(host, ofClass, table, sheet) : []),
      ...wrongResult(host, ofClass, evening, result),
    ];
  });
  return [...onTable, ...wrongPodium(host, evening)];
}

type Choice = <Show>(shows: OfClass<Show>[]) => OfClass<Show> | undefined;

function wrongStandings(host: LeagueHost, ofClass: Choice, table: string, sheet: Sheet): string[] {
  const totals = sheet.totals(table);
  const whoIs = (row: StandingsDriver) => [...totals.keys()].find((member) => isHe(member, row));
  const [first = [], second = []] = ofClass(host.show<ChampionshipShow>("championship"))?.pages ?? [];
  const rows = [...first, ...second.slice(1)];
  const wrong = differs(
    `championship of ${table}`,
    rows.map((row) => `${labelOf(whoIs(row))} ${row.points}`).sort(),
    [...totals].map(([driver, { points }]) => `${labelOf(driver)} ${points}`).sort(),
  );
  if (wrong.length > 0) return wrong;

  const all = [...totals.values()].map(({ points }) => points);
  const isMisplaced = ({ rank, points }: { rank: number; points: number }) => {
    const better = all.filter((each) => each > points).length;
    return rank <= better || rank > better + all.filter((each) => each === points).length;
  };
  const placesOf = (some: readonly { rank: number; name: string; points: number }[]) =>
    some.map(({ rank, name, points }) => `${rank} ${name} ${points}`);
  const card = ofClass(host.show<LivePointsModel>("livepoints"))!.rows!;
  const byRound = ofClass(host.show<PointsByRoundShow>("pointsbyround"));
  const listed = byRound?.drivers ?? [];
  return [
    ...differs(`places in ${table}`, placesOf(rows.filter(isMisplaced)), []),
    ...differs(
      `live points of ${table}`,
      placesOf(card.map((row) => ({ ...row, points: row.totalPoints }))),
      placesOf(rows.slice(0, card.length)),
    ),
    ...differs(
      `points by round of ${table}`,
      placesOf(listed),
      placesOf(rows.filter(({ name }) => listed.some((each) => each.name === name))),
    ),
    ...listed.flatMap((driver) => {
      const member = whoIs(driver)!;
      const isCounted = ({ state }: { state: string }) => state === "scored";
      const sum = driver.scores.filter(isCounted).reduce((before, { points }) => before + points, 0);
      const cells = driver.scores.flatMap(({ state, points }, at) => {
        const round = byRound!.rounds![at]!.number;
        const scored = totals.get(member)!.rounds.get(round) ?? 0;
        const isPending = state === "pending";
        return points === scored && isPending !== sheet.isDriven(round)
          ? []
          : [`${driver.name} has ${state} ${points} in round ${round}`];
      });
      return [...cells, ...differs(`sum of ${driver.name}`, [String(sum)], [String(driver.points)])];
    }),
  ];
}

function wrongResult(host: LeagueHost, ofClass: Choice, evening: Evening, result: Result): string[] {
  const { table, placed, disqualified } = result;
  const namesOf = (some: readonly Driver[]) => some.map((driver) => evening.entries.get(driver)!.UserName);
  const pages = ofClass(host.show<RaceResultsShow>("raceresults"))?.pages ?? [];
  const shown = pages[0]?.map(({ name, cells }) => (cells[1]!.text === "DSQ" ? `(${name})` : name)) ?? [];
  const [due, out] = [placed, disqualified].map(namesOf) as [string[], string[]];
  return differs(`results of ${table}`, shown, [...due, ...out.map((name) => `(${name})`)]);
}

function wrongPodium(host: LeagueHost, { drivers, entries, results }: Evening): string[] {
  const { placed = [] } = results.find(({ placed }) => placed.includes(drivers[0]!)) ?? {};
  if (placed.length < 3) return [];
  const shown = host.show<CeremonyContent>("podium")[0]!.drivers.map(({ name }) => name);
  const names = placed.slice(0, 3).map((driver) => entries.get(driver)!.UserName);
  return differs(
    "podium",
    shown,
    names.map((name) => name.replace(/\d/, "")),
  );
}

/** Somebody may stand there as people have written him. */
function isHe({ id, names, name: newest }: Driver, { customerId, name }: StandingsDriver): boolean {
  const isCalled = [...names, newest].some((each) => each.toLowerCase() === name.toLowerCase());
  return customerId > 0 ? customerId === id : isCalled;
}

function differs(what: string, shown: readonly string[], due: readonly string[]): string[] {
  return shown.join() === due.join() ? [] : [`${what}: ${shown.join(", ")}; and not ${due.join(", ")}`];
}

const labelOf = (driver: Driver | undefined) => driver && firstNameOf(driver);
