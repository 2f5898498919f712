import { expect, test } from "vitest";
import { readableTables, type Table } from "./reading-time";

const ROWS = [["first page"], ["second page"]];
const results: Table = { pages: ROWS, podium: [1, 2, 3] };

test.each<
  [string, Table, { classes: number; totalS: number; watched?: number }, [carClass: number, look: string][]]
>([
  ["one class has it all", results, { classes: 1, totalS: 30 }, [[1, "podium, 2 pages"]]],
  [
    "two have less to tell in it",
    results,
    { classes: 2, totalS: 30 },
    [
      [1, "1 page"],
      [2, "1 page"],
    ],
  ],
  [
    "with more time both are whole",
    results,
    { classes: 2, totalS: 50 },
    [
      [1, "podium, 2 pages"],
      [2, "podium, 2 pages"],
    ],
  ],
  [
    "three go straight to their tables",
    results,
    { classes: 3, totalS: 30 },
    [
      [1, "only 1 page"],
      [2, "only 1 page"],
      [3, "only 1 page"],
    ],
  ],
  [
    "the slowest is left out",
    results,
    { classes: 3, totalS: 20 },
    [
      [1, "only 1 page"],
      [2, "only 1 page"],
    ],
  ],
  [
    "but not if it is on camera",
    results,
    { classes: 3, totalS: 20, watched: 3 },
    [
      [1, "only 1 page"],
      [3, "only 1 page"],
    ],
  ],
  [
    "standings begin sooner",
    { pages: ROWS },
    { classes: 3, totalS: 40 },
    [
      [1, "only 1 page"],
      [2, "only 1 page"],
      [3, "only 1 page"],
    ],
  ],
  [
    "the shortest time is for one",
    { pages: ROWS },
    { classes: 3, totalS: 15, watched: 2 },
    [[2, "only 2 pages"]],
  ],
])(
  "the classes of a full-screen table share its time: %s",
  (_, table, { classes, totalS, watched }, expected) => {
    const tables = Array.from({ length: classes }, (_, at) => ({
      carClassId: at + 1,
      table: { ...table, id: at + 1 },
    }));
    const lookOf = ({ pages = [], podium }: Table) => {
      const before = podium ? (podium.length > 0 ? "podium, " : "") : "only ";
      return `${before}${pages.length} ${pages.length === 1 ? "page" : "pages"}`;
    };
    const shown = readableTables(tables, totalS * 1000, watched) as (Table & { id: number })[];
    expect(shown.map((one) => [one.id, lookOf(one)])).toEqual(expected);
  },
);
