import { expect, test } from "vitest";
import { allEligibleDriversFinished } from "./finish-mode-logic";
import { normalizeTowerGapMode, resolveTowerGapMode } from "./gap-mode-logic";
import { appendUniqueTowerModes, takeNextTowerMode, towerModesDue } from "./mode-cycle-logic";

const DEFAULTS = {
  tyreInterval: 5,
  pitInterval: 10,
  nameInterval: 3,
  bestLapInterval: 0,
  lastLapInterval: 0,
};

test.each<[string, number, object, string[]]>([
  ["all three", 30, {}, ["tyreAge", "pitStops", "surname"]],
  ["one", 6, {}, ["surname"]],
  ["none", 7, {}, []],
  ["none before the first lap", 0, {}, []],
  ["an interval cut to whole laps", 4, { bestLapInterval: 2.7 }, ["bestLap"]],
  ["intervals that make no sense", 4, { bestLapInterval: -2, lastLapInterval: "often" }, []],
])("modes due: %s", (_, leaderLap, change, modes) => {
  expect(towerModesDue(leaderLap, { ...DEFAULTS, ...change })).toEqual(modes);
});

test("modes wait in a queue, each once and never behind itself", () => {
  const queue = appendUniqueTowerModes(["pitStops"], "tyreAge", ["tyreAge", "pitStops", "surname", "normal"]);
  expect(queue).toEqual(["pitStops", "surname"]);
  expect(takeNextTowerMode(queue)).toEqual({ mode: "pitStops", queue: ["surname"] });
  expect(takeNextTowerMode([])).toEqual({ mode: "normal", queue: [] });
});

test("the field has finished when everybody still racing has", () => {
  const eligible = (entry: { carIdx?: number }) => entry.carIdx !== 0;
  const paceCar = { carIdx: 0 };
  const finished = { carIdx: 1, isFinished: true, pitStatus: "out" } as const;
  const retired = { carIdx: 2, isFinished: false, pitStatus: "out" } as const;
  const running = { carIdx: 3, isFinished: false };
  expect(allEligibleDriversFinished([paceCar, finished, retired], eligible)).toBe(true);
  expect(allEligibleDriversFinished([paceCar, finished, retired, running], eligible)).toBe(false);
  expect(allEligibleDriversFinished([paceCar, retired], eligible)).toBe(false);
});

test.each<[string, Parameters<typeof resolveTowerGapMode>[0], string]>([
  ["first five laps", { mode: "both", leaderLap: 4 }, "leader"],
  ["next five laps", { mode: "both", leaderLap: 5 }, "interval"],
  ["15 minutes in", { mode: "both", cycleUnit: "minutes", cycleValue: 10, sessionTime: 900 }, "interval"],
  ["25 minutes in", { mode: "both", cycleUnit: "minutes", cycleValue: 10, sessionTime: 1500 }, "leader"],
  ["chosen for good", { mode: "interval" }, "interval"],
  ["outside a race", { mode: "interval", sessionMode: "QUALIFY" }, "leader"],
])("gaps count from: %s", (_, choice, mode) => {
  expect(resolveTowerGapMode(choice)).toBe(mode);
});

test("an unknown gap mode is the leader's", () => {
  expect(["both", "LEADER", null].map(normalizeTowerGapMode)).toEqual(["both", "leader", "leader"]);
});
