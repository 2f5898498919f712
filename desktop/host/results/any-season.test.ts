// Random seasons of a league, through the host's own books: races that are stopped, postponed, missed or driven twice a night, drivers who
// change name, number or class, and an operator who writes into the season's file at any time. After each evening all graphics say what
// somebody has reckoned on paper.

import fc from "fast-check";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { playSeasons } from "../../../tests/support/season";
import { anySeasons } from "../../../tests/support/season-any";
import { FOUND } from "../../../tests/support/season-found";
import type { SeasonStory } from "../../../tests/support/season-story";

beforeEach(() => void vi.useFakeTimers({ toFake: ["performance", "Date"] }));
afterEach(() => void vi.useRealTimers());

test("whatever happens in a league, every table agrees with its season on paper", async () => {
  const property = fc.asyncProperty(anySeasons, async (told) => {
    expect(await playSeasons(told)).toEqual([]);
  });
  // Always the same seasons, so that a verdict is about the change. Another SEED, or more RUNS, search further.
  const { SEED = 1, RUNS = 4 } = process.env;
  const examples = FOUND.map((found): [SeasonStory[]] => [found]);
  // Those count among the runs.
  await fc.assert(property, { seed: Number(SEED), numRuns: examples.length + Number(RUNS), examples });
});
