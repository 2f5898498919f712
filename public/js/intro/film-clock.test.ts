import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { IntroShow } from "../../../contract/feed";
import { elapsedOf, FilmClock } from "./film-clock";

const FILM_MS = 60_000;

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
afterEach(() => void vi.useRealTimers());

test.each<[string, Partial<IntroShow>, number]>([
  ["called up three seconds ago", { startedAt: 997_000 }, 3000],
  ["called up long before this page opened", { startedAt: 0 }, FILM_MS],
  ["a clock that runs ahead of this page's", { startedAt: 1_004_000 }, 0],
  ["replayed", { elapsedMs: 5000, remainingMs: 55_000 }, 5000],
  ["only its end is known", { remainingMs: 10_000 }, 50_000],
  ["nothing is known", {}, 0],
])("where the film is: %s", (_, show, elapsedMs) => {
  expect(elapsedOf(show, FILM_MS)).toBe(elapsedMs);
});

test("the film waits for its preparation, follows the speed of its replay, and stops at its end", () => {
  const clock = new FilmClock(1000, FILM_MS, 1);
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return clock.elapsedMs();
  };
  expect(after(5000)).toBe(1000);
  clock.start();
  expect(after(500)).toBe(1500);
  clock.set(20_000, 0);
  expect(after(5000)).toBe(20_000);
  clock.set(20_000, 2);
  expect(after(5000)).toBe(30_000);
  clock.durationMs = 30_450;
  expect(after(5000)).toBe(30_450);
});
