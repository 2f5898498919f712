import { describe, expect, test } from "vitest";
import type { PositionEntry } from "../common/places";
import {
  adjacentBattleGap,
  type BattleSettings,
  battleLapAllowed,
  battleMinimumElapsed,
  battleOrdinal,
  battlePresentationAllowed,
  battleSelectionIsContiguous,
  type GapCache,
  rebaseBattleSelection,
  refreshedBattleGap,
  selectBattleCars,
  selectBattleReference,
} from "./battle-logic";

const SETTINGS: BattleSettings = {
  scope: "camera",
  distance: 1,
  direction: "both",
  maxCars: 2,
  referenceCarIdx: -1,
  suppressedLap: null,
};

/** Cars 1, 2, 3 … in running order, each with its gap to the car ahead. */
const order = (...cars: (number | Partial<PositionEntry>)[]): PositionEntry[] =>
  cars.map((car, index) => ({
    carIdx: index + 1,
    lapsComplete: 4,
    ...(typeof car === "number" ? { interval: car } : car),
  }));

describe("the cars of a battle", () => {
  const train = order(0, 0.5, 0.5, 0.5, 0.5, 0.5);

  test.each<[string, PositionEntry[], Partial<BattleSettings>, number[]]>([
    ["a gap equal to the distance counts, a wider one ends it", order(0, 1, 0.9, 1.1), {}, [1, 2, 3]],
    ["one rival on each side", train, { maxCars: 1 }, [1, 2, 3]],
    ["only behind", train, { direction: "behind" }, [2, 3, 4]],
    ["only ahead", train, { direction: "ahead" }, [1, 2]],
    ["a car in the pits ends it", order(0, 0.5, { interval: 0.5, isInPit: true }, 0.5), {}, [1, 2]],
    ["a car on its out lap ends it", order(0, 0.5, { interval: 0.5, isOutLap: true }, 0.5), {}, [1, 2]],
    ["a car that has gone ends it", order(0, 0.5, { interval: 0.5, pitStatus: "gone" }, 0.5), {}, [1, 2]],
    ["a car of another class only passes", order(0, 0.5, { interval: 0.5, carClassId: 7 }, 0.5), {}, [1, 2]],
    ["no time is no gap", order(0, 0.0005, 134217728), {}, [2]],
    ["a hair more is one", order(0, 0.0006), {}, [1, 2]],
    ["a car that left on this lap stays away", train, { departedLaps: new Map([[3, 4]]) }, [1, 2]],
    ["and may come back on the next", train, { departedLaps: new Map([[3, 3]]) }, [1, 2, 3, 4]],
  ])("%s", (_, cars, change, selected) => {
    expect(selectBattleCars(cars, 1, { ...SETTINGS, ...change })).toEqual(selected);
  });

  test("a missing interval comes from the gaps to the leader", () => {
    expect(adjacentBattleGap({ carIdx: 1, gapToLeader: 10 }, { carIdx: 2, gapToLeader: 10.75 })).toBe(0.75);
    expect(adjacentBattleGap({ carIdx: 1 }, { carIdx: 2, gapToLeader: 10.75 })).toBeNull();
  });
});

describe("the reference", () => {
  const twoBattles = order(0, 5, 0.5, 5, 0.5);
  const any: BattleSettings = { ...SETTINGS, scope: "any" };

  test("is the camera's car, wherever it is", () => {
    expect(selectBattleReference(twoBattles, 4, SETTINGS)).toBe(3);
    expect(selectBattleReference(twoBattles, -1, SETTINGS)).toBe(-1);
  });

  test("is found nearest the front, and stays while it races", () => {
    expect(selectBattleReference(twoBattles, -1, any)).toBe(1);
    expect(selectBattleReference(twoBattles, -1, any, 5)).toBe(4);
    expect(selectBattleReference(order(0, 5, 5), -1, any)).toBe(-1);
  });

  test("passes over the car whose battle ended on this lap", () => {
    const ended = { ...any, referenceCarIdx: 2, suppressedLap: 4 };
    expect(selectBattleReference(twoBattles, -1, ended)).toBe(2);
    expect(selectBattleReference(twoBattles, -1, { ...ended, suppressedLap: 3 })).toBe(1);
  });
});

test("a selection with a stranger in it is rebuilt around the reference", () => {
  const cars = order(0, 0, 0, 0, 0, 0);
  expect(battleSelectionIsContiguous(cars, [3, 4, 6])).toBe(false);
  expect(battleSelectionIsContiguous(cars, [9, 4])).toBe(true);
  expect(rebaseBattleSelection(cars, 3, [3, 4], SETTINGS)).toEqual([3, 4]);
  expect(rebaseBattleSelection(cars, 3, [1, 4, 6], SETTINGS)).toEqual([3, 4, 5]);
  expect(rebaseBattleSelection(cars, 0, [1, 3], { ...SETTINGS, direction: "ahead" })).toEqual([1]);
  expect(rebaseBattleSelection(cars, -1, [1, 4], SETTINGS)).toEqual([]);
});

test("a shown gap changes once a second", () => {
  const cache: GapCache = new Map();
  const shownAt = (now: number, gap: number | null) => refreshedBattleGap(cache, "1:2", now, () => gap);
  expect([shownAt(0, 0.5), shownAt(999, 0.6), shownAt(1000, null), shownAt(1500, 0.8)]).toEqual([
    0.5,
    0.5,
    null,
    null,
  ]);
  expect(shownAt(200, 0.9)).toBe(0.9);
});

test("ordinals", () => {
  const places = [1, 2, 3, 4, 11, 12, 13, 21, 22, 101, 111, 0, undefined];
  expect(places.map(battleOrdinal).join(" ")).toBe(
    "1ST 2ND 3RD 4TH 11TH 12TH 13TH 21ST 22ND 101ST 111TH 1ST 1ST",
  );
});

test("when the tower may show a battle", () => {
  const race = { leaderLaps: 18, raceIsLapBased: true, sessionLapsTotal: 20, isWhite: false };
  expect(battleLapAllowed(race)).toBe(true);
  expect(battleLapAllowed({ ...race, leaderLaps: 19 })).toBe(false);
  expect(battleLapAllowed({ ...race, leaderLaps: 0 })).toBe(false);
  expect(battleLapAllowed({ ...race, isWhite: true })).toBe(false);
  expect(battleLapAllowed({ ...race, leaderLaps: 19, raceIsLapBased: false })).toBe(true);

  expect(battlePresentationAllowed("surname")).toBe(true);
  expect(battlePresentationAllowed("tyreAge")).toBe(false);

  expect([battleMinimumElapsed(1, 10_001), battleMinimumElapsed(1, 10_000)]).toEqual([true, false]);
  expect(battleMinimumElapsed(0, 99_999)).toBe(false);
});
