// Whatever host and operator write into one season's file, whoever looks into it after that finds what both have written.

import fc from "fast-check";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { EDITORS, EDITS, GUEST, TIMES, withoutMark } from "../../../tests/support/season-editing";
import {
  type AnyRace,
  type Evening,
  isRace,
  type Outcome,
  playEvenings,
} from "../../../tests/support/season-writers";
import { readSeason } from "./season-file";

vi.mock("node:fs/promises", async (original) => {
  const { failingPromises } = await import("../../../tests/support/failing-disk");
  return failingPromises(await original());
});

beforeEach(() => vi.useFakeTimers({ toFake: ["performance", "setTimeout", "clearTimeout"] }));
afterEach(() => vi.useRealTimers());

const is = <const Value>(...values: readonly Value[]) => fc.constantFrom(...values);
const save = fc.record({
  save: fc.record({
    edit: is(...EDITS),
    editor: is(...EDITORS),
    time: is(...TIMES),
    isWindows: fc.boolean(),
  }),
});
const deed = fc.oneof(
  { weight: 5, arbitrary: save },
  { weight: 5, arbitrary: fc.record({ race: is(1, 2), order: fc.nat(4) }) },
  { weight: 3, arbitrary: is("open", "open", "finish", "kill") },
  { weight: 1, arbitrary: fc.record({ trouble: is("full", "readOnly", "held", "unplugged", undefined) }) },
);
const anyEvening: fc.Arbitrary<Evening> = fc.record({
  moments: fc.array(fc.record({ after: fc.nat(12), deed }), { maxLength: 20, size: "max" }),
  later: fc.array(fc.oneof(is("open"), save), { maxLength: 2 }),
});

const namesIn = ({ classes = [] }: AnyRace) =>
  classes.flatMap(({ drivers }) => drivers.map(({ name }) => name));

function expectAllThere({ text, saved, reports, ...outcome }: Outcome): void {
  expect(() => readSeason(text)).not.toThrow();
  const { name, races } = JSON.parse(withoutMark(text));
  const byHand = (all: readonly AnyRace[] = []) => all.filter(({ event }) => !event);
  if (saved) {
    expect(name, "what he has saved").toBe(saved.name);
    expect(byHand(races), "races that he has saved").toEqual(byHand(saved.races));
  }
  expect(outcome.isWaiting, "a race waits").toBe(false);

  const missing = reports.filter((race) => !races.some(isRace(race)));
  for (const race of reports) {
    const about = `race ${race.session} of evening ${race.event}`;
    const his = saved?.races.find(isRace(race));
    if (missing.includes(race)) {
      expect(saved && !his && outcome.hasStood(race), `${about} was taken out by him`).toBe(true);
      expect(outcome.copy.some(isRace(race)), `${about} is in the copy`).toBe(true);
      continue;
    }
    const isHis = his && namesIn(his).some((name) => name.startsWith(GUEST));
    expect(races.filter(isRace(race)).map(namesIn), about).toEqual([namesIn(isHis ? his : race)]);
  }
  const newest = reports.at(-1)?.event;
  if (missing.length === 0) expect(outcome.isToldOfLostRace).toBe(false);
  if (missing.some(({ event }) => event === newest)) expect(outcome.isToldOfLostRace).toBe(true);
}

const saveAtOnce = (edit: (typeof EDITS)[number]) => ({
  save: { edit, editor: "atOnce", time: "now", isWindows: false } as const,
});
const FOUND: Evening[][] = [
  // He has taken out a race of the evening before, and nobody had it any more once the next one was driven.
  [
    { moments: [{ after: 0, deed: { race: 1, order: 0 } }], later: [] },
    {
      moments: [
        { after: 0, deed: saveAtOnce("takeOut") },
        { after: 0, deed: { race: 1, order: 0 } },
      ],
      later: [],
    },
  ],
  // He has opened the file before the last result, and saves it when Tarvel has ended.
  [
    {
      moments: [
        { after: 0, deed: { race: 1, order: 0 } },
        { after: 60, deed: "open" },
        { after: 0, deed: { race: 1, order: 1 } },
      ],
      later: [saveAtOnce("name")],
    },
  ],
];

test("all that host and operator have written stands in the season's file, or is told and kept", async () => {
  const property = fc.asyncProperty(fc.array(anyEvening, { minLength: 1, maxLength: 3 }), (evenings) =>
    playEvenings(evenings, expectAllThere),
  );
  // Always the same evenings, so that a verdict is about the change. Another SEED, or more RUNS, search further.
  const { SEED = 1, RUNS = 25 } = process.env;
  const examples = FOUND.map((found): [Evening[]] => [found]);
  await fc.assert(property, { seed: Number(SEED), numRuns: examples.length + Number(RUNS), examples });
});
