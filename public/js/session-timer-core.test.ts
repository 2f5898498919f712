import { expect, test } from "vitest";
import {
  normalizeSessionState,
  resolveSessionTimeRemain,
  shouldFreezeSessionTimer,
  visibleSessionTime,
} from "./session-timer-core";

test.each<[unknown, number]>([
  ["Checkered", 5],
  ["get_in_car", 1],
  ["cool down", 6],
  ["5", 5],
  [9, 9],
  [null, 0],
  [undefined, 0],
  ["irsdk_StateCheckered", 0],
  ["constructor", 0],
])("session state %s is %s", (value, code) => {
  expect(normalizeSessionState(value)).toBe(code);
});

const qualifyingAtTheFlag = {
  mode: "QUALIFY",
  sessionState: 5,
  rawRemain: 0,
  sessionTime: 3590,
  sessionTimeTotal: 3600,
  previous: 12,
};

test.each<[string, object, number | null]>([
  ["counts on after the flag", {}, 10],
  ["does not jump to another clock", { previous: 30 }, 0],
  ["stops in a race", { mode: "RACE" }, 0],
  ["is never below zero", { sessionState: 4, rawRemain: -1 }, 0],
  ["is unknown without a number", { sessionState: 4, rawRemain: undefined }, null],
  ["is the simulator's own while it runs", { rawRemain: 95.5 }, 95.5],
])("remaining time %s", (_, change, seconds) => {
  expect(resolveSessionTimeRemain({ ...qualifyingAtTheFlag, ...change })).toBe(seconds);
});

test("a race freezes and hides its clock at the flag, a practice does not", () => {
  expect(shouldFreezeSessionTimer("race", 5)).toBe(true);
  expect(shouldFreezeSessionTimer("RACE", 4)).toBe(false);
  expect(shouldFreezeSessionTimer("PRACTICE", 5)).toBe(false);
  expect(visibleSessionTime({ mode: "RACE", timeRemain: 40, isCheckered: true })).toBe(0);
  expect(visibleSessionTime({ mode: "PRACTICE", timeRemain: 40, isCheckered: true })).toBe(40);
});
