import { describe, expect, test } from "vitest";
import type { SessionInfoRecord } from "../../../contract/session-info";
import {
  dynamicField,
  extractSessionBestLaps,
  isPaceCarRecord,
  parseSessionDrivers,
  sessionModeForTiming,
} from "./session-info";

test.each<[string, object | null, number | undefined, unknown]>([
  ["its own place first", { UserName: "plain", UserName__3: "third" }, 3, "third"],
  ["the plain field next", { UserName: "plain", UserName__7: "seventh" }, 3, "plain"],
  ["any other copy last", { UserName__7: "seventh" }, 3, "seventh"],
  ["an empty field is passed over", { UserName__3: "", UserName: "plain" }, 3, "plain"],
  ["without a place, empty is an answer", { UserName: "", UserName__7: "seventh" }, undefined, ""],
  ["no entry", null, 3, undefined],
])("a field is looked up: %s", (_, entry, index, value) => {
  expect(dynamicField(entry, "UserName", index)).toBe(value);
});

// Documents hold texts where numbers are meant, and entries that say too little.
const record = {
  WeekendInfo: { EventType: "Race" },
  SessionInfo: {
    CurrentSessionNum: 0,
    Sessions: [
      {
        SessionNum: 0,
        SessionType: "Practice",
        ResultsPositions: [
          { CarIdx: 3, FastestTime: 83.4 },
          { CarIdx: 4, FastestTime: -1 },
          { FastestTime: 80 },
        ],
        ResultsPositions__1: [{ CarIdx__1: "3", FastestTime__1: "83.1" }],
      },
      { SessionNum: 1, SessionType: "", SessionName: "" },
    ],
  },
  DriverInfo: {
    DriverUserID: 1234,
    DriverTires: [{ TireIndex: 0, TireCompoundType: "Wet" }],
    Drivers: [
      { CarIdx: 0, UserName: "Pace Car", CarNumber: "0" },
      {
        CarIdx: 3,
        UserName: "Teodor van der VasquÃ©z",
        UserID: 1234,
        CarNumber: "07",
        CarClassID: 41,
        CarDesignStr: "0,101010,ff0000",
        FlairName: "Brazil",
      },
      { CarIdx: "", UserName: "Nobody" },
      { CarIdx: 4, UserName: "", TeamName: "Blue Team" },
    ],
  },
} as unknown as SessionInfoRecord;

describe("drivers", () => {
  test("come with everything the graphics show", () => {
    const { drivers, tyreMap, playerCarIdx } = parseSessionDrivers(record);
    expect(drivers.map(([carIdx, { name, isPaceCar }]) => [carIdx, name, isPaceCar])).toEqual([
      [0, "Pace Car", true],
      [3, "Teodor van der Vasquéz", false],
      [4, "Blue Team", false],
    ]);
    expect(drivers[1]![1]).toEqual({
      name: "Teodor van der Vasquéz",
      surname: "VAN DER VASQUÉZ",
      firstName: "Teodor",
      flairName: "Brazil",
      carNumber: "07",
      carClassId: 41,
      isPaceCar: false,
      color: "#101010",
    });
    expect([tyreMap, playerCarIdx]).toEqual([{ 0: "W" }, 3]);
    expect(parseSessionDrivers({ data: record }).drivers).toEqual(drivers);
  });

  test("keep the flair of an earlier document, which stays as it was", () => {
    const { flairCache } = parseSessionDrivers(record);
    const without = { DriverInfo: { Drivers: [{ CarIdx: 3 }, { CarIdx: 4, FlairName: "Chile" }] } };
    const next = parseSessionDrivers(without, flairCache);
    expect(next.drivers.map(([, driver]) => driver.flairName)).toEqual(["Brazil", "Chile"]);
    expect([...flairCache.keys()]).toEqual([3]);
  });

  test("may be missing altogether", () => {
    expect(parseSessionDrivers(null)).toMatchObject({ drivers: [], playerCarIdx: null });
    expect(
      parseSessionDrivers({ DriverInfo: { DriverUserID: 0, Drivers: [{ CarIdx: 1, UserID: 0 }] } }),
    ).toMatchObject({ playerCarIdx: null });
  });
});

test.each<[string, Record<string, unknown>, string, string, boolean]>([
  ["flag as text", { CarIsPaceCar: "TRUE" }, "Teodor Vasquin", "5", true],
  ["name", {}, "Safety One", "5", true],
  ["the name of a team", { CarIsPaceCar: 0, UserID: 12 }, "Road Safety Racing", "5", false],
  ["car", { CarPath: "", CarScreenName: "Pacecar GT" }, "Teodor Vasquin", "5", true],
  ["nobody's car 0", { CarIsPaceCar: false, UserID: -1 }, "Teodor Vasquin", "0", true],
  ["somebody's car 0", { CarIsPaceCar: 0, UserID: 12 }, "Teodor Vasquin", "0", false],
])("pace car by %s", (_, fields, name, carNumber, isPaceCar) => {
  expect(isPaceCarRecord((key) => fields[key], name, carNumber)).toBe(isPaceCar);
});

test("a session's mode is its own, else the event's", () => {
  expect(sessionModeForTiming(record)).toBe("PRACTICE");
  expect(sessionModeForTiming(record, 1)).toBe("RACE");
  expect(sessionModeForTiming({ WeekendInfo: { EventType: "Test" } })).toBe("TESTING");
  expect(sessionModeForTiming({})).toBeNull();
});

test("best laps come from every result list of that session", () => {
  expect(extractSessionBestLaps(record, 0)).toEqual([
    [3, 83.4],
    [3, 83.1],
  ]);
  expect(extractSessionBestLaps(record, 7)).toEqual([]);
  expect(extractSessionBestLaps(record, undefined)).toEqual([]);
});
