import { expect, test } from "vitest";
import { stepTowardsMusic } from "./music";

/** Sixty pictures a second, with music that began this much later. */
function slipAfter(seconds: number, lateMs: number): number {
  let filmMs = 0;
  let musicMs = -lateMs;
  for (let picture = 0; picture < seconds * 60; picture++) {
    filmMs += 1000 / 60;
    musicMs += 1000 / 60;
    filmMs += stepTowardsMusic(filmMs, musicMs);
  }
  return Math.abs(filmMs - musicMs);
}

test("film and music come together within a second, however late the music began", () => {
  for (const lateMs of [-120, 40, 200, 390, 1200]) expect(slipAfter(1, lateMs)).toBeLessThan(5);
});

test("nobody sees a small correction: the film never stands still or runs backwards for it", () => {
  for (const musicMs of [1000 - 100, 1000 + 100]) {
    expect(Math.abs(stepTowardsMusic(1000, musicMs))).toBeLessThan(1000 / 60);
  }
});
