import { expect, test, vi } from "vitest";
import { pcMoment, secondsSince } from "./pc-clock";

const HOUR_S = 3600;
// The PC has run for five hours.
vi.mock("node:os", () => ({ uptime: () => 5 * 3600 }));

test.each<[string, wallS: number, upS: number, passedS: number]>([
  ["a minute ago", 60, 60, 60],
  ["a minute ago, and then the PC has put its clock forward", 60 + 2 * HOUR_S, 60, 60],
  ["a minute ago, and then it has put it back", 60 - 2 * HOUR_S, 60, 60],
  ["an hour before the PC was started", 6 * HOUR_S, -HOUR_S, 6 * HOUR_S],
  ["the evening before, when the PC ran for less", 20 * HOUR_S, HOUR_S, 20 * HOUR_S],
])("another process noted something %s", (_, wallS, upS, passedS) => {
  const now = pcMoment();
  const then = { wallMs: now.wallMs - wallS * 1000, upS: now.upS - upS };
  expect(secondsSince(then)).toBeCloseTo(passedS, 0);
});
