import { beforeEach, describe, expect, test } from "vitest";
import type { Driver } from "../common/drivers";
import type { PositionEntry } from "../common/places";
import { adjacentLapGap, buildTowerRows, PB_GREEN, type RowBuildOptions } from "./rows";
import { driverByIdx, settings, state, tyres } from "./state";

const initialState = { ...state };
const initialSettings = { ...settings };

beforeEach(() => {
  Object.assign(state, initialState, { mode: "RACE", showGaps: true });
  Object.assign(settings, initialSettings);
  tyres.map = { 0: "S", 1: "W" };
  driverByIdx.clear();
  for (let carIdx = 0; carIdx < 40; carIdx++) addDriver(carIdx);
});

function addDriver(carIdx: number, fields: Partial<Driver> = {}) {
  driverByIdx.set(carIdx, {
    name: `Driver ${carIdx}`,
    isPaceCar: false,
    isSpectator: false,
    ...fields,
  } as Driver);
}

/** Cars 0, 1, 2 … in running order. */
const frame = (...entries: Partial<PositionEntry>[]): PositionEntry[] =>
  entries.map((entry, index) => ({ carIdx: index, pos: index + 1, ...entry }));
const gaps = (positions: PositionEntry[], options?: RowBuildOptions) =>
  buildTowerRows(positions, options).map((row) => row.gap);

describe("who gets a row", () => {
  test("as many as asked for, and nobody's place stays empty", () => {
    addDriver(0, { isPaceCar: true });
    addDriver(1, { isSpectator: true });
    addDriver(2, { name: "" });
    driverByIdx.delete(3);
    const rows = buildTowerRows(frame(...Array(40).fill({})), { maxDrivers: 24 });
    expect(rows).toHaveLength(24);
    expect(rows[0]).toMatchObject({ carIdx: 4, pos: 1, posText: "1" });
    expect(rows.at(-1)).toMatchObject({ carIdx: 27, pos: 24 });

    settings.towerShowSpectators = true;
    expect(buildTowerRows(frame({}, {}))).toMatchObject([{ carIdx: 1, pos: 1 }]);
  });

  test.each<[string, PositionEntry[]]>([
    [
      "their places",
      [
        { carIdx: 7, pos: 2 },
        { carIdx: 5, pos: 1 },
      ],
    ],
    [
      "places counted from 0",
      [
        { carIdx: 7, position: 1 },
        { carIdx: 5, position: 0 },
      ],
    ],
    ["the frame when it gives no places", [{ carIdx: 5 }, { carIdx: 7 }]],
  ])("rows follow %s", (_, positions) => {
    expect(buildTowerRows(positions).map((row) => row.carIdx)).toEqual([5, 7]);
  });
});

describe("gaps in a race", () => {
  const field = frame(
    { gapToLeader: 0, raceDistance: 12.9 },
    { gapToLeader: 2.345, interval: 2.345, raceDistance: 12.8 },
    { gapToLeader: 75.36, interval: 134217728, raceDistance: 12.2 },
    { gapToLeader: 80, interval: 1.5, lapsBehind: 1, raceDistance: 11.2 },
    { gapToLeader: 200, interval: 0.4, lapsBehind: 3, raceDistance: 9.5 },
    { pitStatus: "out", lapsBehind: 3 },
    { pitStatus: "outlap", isOutLap: true, gapToLeader: 12 },
  );

  test("to the leader", () => {
    expect(gaps(field)).toEqual(["Leader", "+2.3", "+1:15.3", "+1 LAP", "+3 LAPS", "Out", "OUT LAP"]);
  });

  test("to the car ahead, from the leader's gaps when the interval is unknown", () => {
    settings.towerGapMode = "interval";
    expect(gaps(field).slice(0, 5)).toEqual(["Interval", "+2.3", "+1:13.0", "+1 LAP", "+1 LAP"]);
  });

  test("stay empty until the host allows them", () => {
    state.showGaps = false;
    expect(gaps(field).slice(0, 5)).toEqual(["", "", "", "", ""]);
  });

  test("before the start the tyres stand there, in their colours", () => {
    Object.assign(state, { preStart: true, towerMode: "bestLap" });
    const rows = buildTowerRows(frame({ tyre: 0 }, { tyre: 1 }, { tyre: 9 }));
    expect(rows.map((row) => [row.gap, row.gapColor, row.gapCenter])).toEqual([
      ["SOFT", "#FF4D4D", true],
      ["WET", "#3D9BEA", true],
      ["", null, true],
    ]);
    expect(state.hideTyreColumn).toBe(true);
  });
});

test.each<[typeof state.towerMode, string[]]>([
  ["tyreAge", ["7", "", "Out"]],
  ["pitStops", ["2", "", "Out"]],
  ["surname", ["", "", ""]],
  ["bestLap", ["1:23.456", "No Time", "Out"]],
  ["lastLap", ["59.999", "No Time", "Out"]],
])("tower mode %s", (mode, shown) => {
  state.towerMode = mode;
  const positions = frame(
    { tyreAge: 7, pitStops: 2, bestLapTime: 83.4567, lastLapTime: 59.9999, isOutLap: true },
    { lastLapTime: 134217728 },
    { pitStatus: "out" },
  );
  expect(gaps(positions)).toEqual(shown);
});

describe("practice and qualifying", () => {
  beforeEach(() => {
    state.mode = "PRACTICE";
  });

  test("show the best lap, then how far the others are from it", () => {
    const positions = frame(
      { bestLapTime: 83.2, gapToLeader: 0 },
      { bestLapTime: 83.545, gapToLeader: 0.345 },
      { bestLapTime: 84 },
      {},
    );
    expect(gaps(positions)).toEqual(["1:23.200", "+0.345", "1:24.000", "No Time"]);
  });

  test("a new personal best flashes for five seconds, a first one never", () => {
    const options = { previousBestLap: new Map<number, number>(), improvedAt: new Map() };
    const flash = (bestLapTime: number, now: number, more: RowBuildOptions = {}) => {
      const positions = frame({ bestLapTime: 80 }, { bestLapTime, gapToLeader: bestLapTime - 80 });
      const row = buildTowerRows(positions, { ...options, now, ...more })[1]!;
      return row.gapColor === PB_GREEN ? row.gap : null;
    };
    expect(flash(83.4, 0)).toBeNull();
    expect(flash(83.3996, 1000)).toBeNull();
    expect(flash(83.2, 2000)).toBe("1:23.200");
    expect(flash(83.2, 6999)).toBe("1:23.200");
    expect(flash(83.2, 7000)).toBeNull();
    expect(flash(83.2, 7000, { playbackPresentationActive: true })).toBe("1:23.200");
    expect([flash(0, 8000), flash(82, 9000)], "somebody else came for his car").toEqual([null, null]);
  });
});

describe("marks", () => {
  const positions = frame(
    { pitStatus: "pit", bestLapTime: 84, isFinished: true },
    { pitStatus: "pit", bestLapTime: 83, penaltyFlag: "slowdown" },
    { pitStatus: "out", bestLapTime: -1 },
  );
  const marks = () =>
    buildTowerRows(positions).map(({ showPit, isFastest, isFinished, nameMuted, gapIsOut }) =>
      Object.entries({ showPit, isFastest, isFinished, nameMuted, gapIsOut })
        .filter(([, on]) => on)
        .map(([name]) => name),
    );

  test("while the race runs", () => {
    expect(marks()).toEqual([[], ["showPit", "isFastest"], ["nameMuted", "gapIsOut"]]);
    expect(buildTowerRows(positions)[1]!.penaltyFlag).toBe("slowdown");
  });

  test("from the chequered flag on nobody is in the pits, or out", () => {
    state.isCheckered = true;
    expect(marks()).toEqual([["isFinished"], ["isFastest"], []]);
  });

  test("in qualifying, whoever is in his garage is dimmed, and keeps his time", () => {
    state.mode = "QUALIFY";
    const garage = frame({ pitStatus: "out", bestLapTime: 84 }, {});
    const rows = buildTowerRows(garage).map(({ nameMuted, gap }) => [nameMuted, gap]);
    expect(rows).toEqual([
      [true, "1:24.000"],
      [false, "No Time"],
    ]);
  });
});

test("laps between neighbours", () => {
  expect(adjacentLapGap({ carIdx: 1, raceDistance: 5.3 }, { carIdx: 2, raceDistance: 4.3 })).toBe(1);
  expect(adjacentLapGap({ carIdx: 1, raceDistance: 5.3 }, { carIdx: 2, raceDistance: 4.4 })).toBe(0);
  expect(adjacentLapGap({ carIdx: 1, raceDistance: 5.3 }, { carIdx: 2 })).toBe(0);
});
