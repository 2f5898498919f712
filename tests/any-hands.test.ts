// Random hands in two control panels at once, beside a race. After each burst of clicks, keys and drags both panels, what is stored and
// what is on air agree, nothing is stuck, and a host that is killed then has lost nothing.

import fc from "fast-check";
import { expect, test } from "vitest";
import { playBurst } from "./support/hands";
import { anyBurst } from "./support/hands-any";

// Always the same bursts, so that a verdict is about the change. Another SEED, or more RUNS, search further.
const { SEED = 1, RUNS = 3 } = process.env;
/** Of a burst that fails, so many shorter ones are tried: what is left is soon repeated by hand. */
const SHORTER_ONES = 5;
const LONGEST_MS = 60_000;
const timeout = (Number(RUNS) + SHORTER_ONES) * LONGEST_MS;

test("whatever hurried hands do in two panels, each deed keeps its promise", { timeout }, async () => {
  let hasFailed = false;
  let shorterOnes = 0;
  const property = fc.asyncProperty(anyBurst, async (burst) => {
    if (hasFailed && ++shorterOnes > SHORTER_ONES) return;
    const faults = await playBurst(burst).catch((error: Error) => [error.message]);
    hasFailed ||= faults.length > 0;
    expect(faults).toEqual([]);
  });
  await fc.assert(property, { seed: Number(SEED), numRuns: Number(RUNS) });
});
