import { expect, test } from "vitest";
import { DOTS_IMPACT_MS, dotsRing } from "./standings-dots";
import { type StandingsShape, standingsPageAt, standingsTimes } from "./standings-timeline";

const D = DOTS_IMPACT_MS;

test.each<[string, StandingsShape, object]>([
  [
    "two pages share the time of a table",
    { pages: 2, durationMs: 40_000 },
    {
      dotsAt: 3300,
      podiumAt: null,
      start: 3430 + D,
      settled: 5080 + D,
      switches: [5080 + D + (33_400 - D) / 2],
      end: 39_480,
      total: 40_000,
    },
  ],
  [
    "a race has its winner and a podium first",
    { winnerCard: true, podium: true, durationMs: 30_000 },
    { dotsAt: 6300, podiumAt: 6300 + D, start: 11_030 + D, fold: 12_280 + D, switches: [], total: 30_000 },
  ],
  [
    "what is too short gets the time that it needs",
    { pages: 0, durationMs: 1000 },
    { switches: [], pageMs: 1000, end: 6080 + D, total: 6600 + D },
  ],
])("%s", (_, shape, times) => {
  expect(standingsTimes(shape)).toMatchObject(times);
});

test("the page turns in the middle of the gap between two", () => {
  const times = standingsTimes({ pages: 3, durationMs: 30_000 });
  const [first, second] = times.switches as [number, number];
  const pages = [-1, first + 464, first + 465, second + 464, second + 465, times.total];
  expect(pages.map((time) => standingsPageAt(times, time))).toEqual([0, 0, 1, 1, 2, 2]);
});

test("the ring opens from nothing until even the corners of a 4:3 picture are free", () => {
  expect(dotsRing(D)).toEqual({ a: 0, b: 0 });
  const { a, b } = dotsRing(D + 600);
  expect(Math.min(a, b)).toBeGreaterThan(0.72);
});
