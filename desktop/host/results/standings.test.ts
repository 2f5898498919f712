import { expect, test } from "vitest";
import type { Season, SeasonDriver } from "./season";
import { standingsOf } from "./standings";

const GT = 1;
const driver = (name: string): SeasonDriver => ({
  ...{ customerId: 0, name, country: "", division: 0, carNumber: "", car: "", carDesign: "" },
});

/** Each race as its round and the names in the order of their places. */
function seasonOf(counted: number | undefined, ...races: [round: number, ...names: string[]][]): Season {
  return {
    name: "",
    best: counted === undefined ? undefined : { counted, of: 12 },
    races: races.map(([round, ...names], at) => ({
      ...{ event: at + 1, round, track: "", country: "" },
      classes: [{ id: GT, name: "GT", drivers: names.map(driver) }],
    })),
  };
}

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
    "the better of two races in one week",
    seasonOf(8, [1, "Ann", "Bo"], [1, "Bo", "Cy", "Ann"]),
    ["Ann 25", "Bo 25", "Cy 18"],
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

test("ranks and points to gain are those among the drivers that are listed", () => {
  const season = seasonOf(undefined, [1, "Ann", "Bo", "Cy"]);
  const rows = standingsOf(season, GT, ({ name }) => name !== "Bo");
  expect(rows.map(({ driver, rank, minToGain }) => [driver.name, rank, minToGain])).toEqual([
    ["Ann", 1, null],
    ["Cy", 2, 11],
  ]);
  expect(standingsOf(season, 2)).toEqual([]);
});
