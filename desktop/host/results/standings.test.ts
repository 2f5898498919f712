import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Season, SeasonDriver } from "./season";
import { readSeason } from "./season-file";
import { type Standing, standingsOf } from "./standings";

const GT = 1;
const driver = (name: string): SeasonDriver => ({
  customerId: 0,
  name,
  country: "",
  division: 0,
  carNumber: "",
  car: "",
  carDesign: "",
});

/** Each race as its round and the names in the order of their places. */
function seasonOf(counted: number | undefined, ...races: [round: number, ...names: string[]][]): Season {
  return {
    name: "",
    best: counted === undefined ? undefined : { counted, of: 12 },
    races: races.map(([round, ...names], at) => ({
      event: at + 1,
      round,
      track: "",
      country: "",
      classes: [{ id: GT, name: "GT", drivers: names.map(driver) }],
    })),
  };
}

const SPA = { round: 1, track: "Spa", country: "" };

test.each<[string, Season, string[]]>([
  [
    "all rounds of a league count",
    seasonOf(undefined, [1, "Ann", "Bo"], [2, "Bo", "Ann"], [3, "Bo", "Ann"]),
    ["Bo 68", "Ann 61"],
  ],
  [
    "only the best count in a series",
    seasonOf(2, [1, "Ann", "Bo"], [2, "Bo", "Cy", "Ann"], [3, "Ann", "Bo"]),
    ["Ann 50", "Bo 43", "Cy 18"],
  ],
  [
    "every race of a round counts",
    seasonOf(undefined, [1, "Ann", "Bo"], [1, "Ann", "Cy", "Bo"]),
    ["Ann 50", "Bo 33", "Cy 18"],
  ],
  [
    "a round is dropped as a whole",
    seasonOf(1, [1, "Ann", "Bo"], [1, "Ann", "Bo"], [2, "Bo", "Ann"]),
    ["Ann 50", "Bo 36"],
  ],
  [
    "equal points: the one with a win",
    seasonOf(
      undefined,
      [1, "Ann", "Bo", "Cy", "Di"],
      [2, "x", "Cy", "Bo", "Ann"],
      [3, "x", "y", "z", "w", "v", "u", "Bo"],
    ),
    ["x 50", "Bo 39", "Ann 37", "Cy 33"],
  ],
  [
    "equal in everything: the newer round",
    seasonOf(undefined, [1, "Ann", "Bo"], [2, "Bo", "Ann"]),
    ["Bo 43", "Ann 43"],
  ],
  [
    "a name that means something to the language",
    seasonOf(undefined, [1, "__proto__", "constructor"]),
    ["__proto__ 25", "constructor 18"],
  ],
])("%s", (_, season, expected) => {
  const rows = standingsOf(season, GT).map(({ driver, points }) => `${driver.name} ${points}`);
  expect(rows.slice(0, expected.length)).toEqual(expected);
});

test.each(["1988", "2009", "2019"])(
  "the season of %s, written as a file, gives its published table",
  (year) => {
    const read = (name: string) => readFileSync(join(import.meta.dirname, "published-seasons", name), "utf8");
    const { season, remarks } = readSeason(read(`${year}.json`));
    expect(remarks).toEqual([]);
    const published = read(`${year}-table.tsv`).trimEnd().split("\n").slice(1).sort();
    const rows = standingsOf(season, undefined).map(({ rank, driver, points }) =>
      [rank, driver.name, points].join("\t"),
    );
    // Those who are equal stand in no order, and in 1988 only drivers with points were listed.
    expect(rows.slice(0, published.length).sort()).toEqual(published);
    const others = rows.slice(published.length);
    expect(others.filter((row) => !row.endsWith("\t0"))).toEqual([]);
  },
);

test.each<[string, Partial<Season>, string[]]>([
  ["the usual ones", {}, ["1 Ann 50", "2 Bo 36", "3 Cy 30"]],
  [
    "no round is dropped",
    { best: { counted: 1, of: 2 }, scoring: { countedRounds: 0 } },
    ["1 Ann 50", "2 Bo 36", "3 Cy 30"],
  ],
  ["double points", { calendar: [{ ...SPA, worth: 2 }] }, ["1 Ann 75", "2 Bo 54", "3 Cy 45"]],
  [
    "points of their own for one class",
    { scoring: { points: [1] }, classes: [{ id: GT, name: "", scoring: { points: [3, 2] } }] },
    ["1 Ann 6", "2 Bo 4", "3 Cy 0"],
  ],
])("rules: %s", (_, rules, expected) => {
  const season = { ...seasonOf(undefined, [1, "Ann", "Bo", "Cy"], [2, "Ann", "Bo", "Cy"]), ...rules };
  expect(
    standingsOf(season, GT).map(({ rank, driver, points }) => `${rank} ${driver.name} ${points}`),
  ).toEqual(expected);
});

test("the points of a round with several races don't end in a row of nines", () => {
  const season = {
    ...seasonOf(undefined, [1, "Ann", "Bo"], [1, "Bo", "Ann"]),
    scoring: { points: [8.25, 5.94] },
  };
  const [{ scores }] = standingsOf(season, GT) as [Standing];
  expect(scores.get(1)!.points).toBe(14.19);
});

test("those who share a place have the same points to gain the next one", () => {
  const season = {
    ...seasonOf(undefined, [1, "Ann", "Bo", "Cy"], [2, "Ann", "Cy", "Bo"]),
    scoring: { points: [9] },
  };
  const rows = standingsOf(season, GT).map(({ driver, rank, pointsAhead }) => [
    driver.name,
    rank,
    pointsAhead,
  ]);
  expect(rows).toEqual([
    ["Ann", 1, null],
    ["Cy", 2, 18],
    ["Bo", 2, 18],
  ]);
});

test("a place is that in the championship, also where some are not listed", () => {
  const season = seasonOf(undefined, [1, "Ann", "Bo", "Cy"]);
  const rows = standingsOf(season, GT, ({ name }) => name !== "Bo");
  expect(rows.map(({ driver, rank, pointsAhead }) => [driver.name, rank, pointsAhead])).toEqual([
    ["Ann", 1, null],
    ["Cy", 3, 18],
  ]);
  expect(standingsOf(season, 2)).toEqual([]);
});
