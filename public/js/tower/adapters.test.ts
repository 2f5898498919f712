import { beforeEach, expect, test } from "vitest";
import type { DriverEntry } from "../../../contract/session-info";
import {
  applySessionInfo,
  applyTelemetry,
  normalizeFlags,
  noteSession,
  resetAdapterState,
  toNum,
} from "./adapters";
import { driverByIdx, previousBestLap, state } from "./state";

const unchanged = { ...state };
beforeEach(() => {
  Object.assign(state, unchanged);
  previousBestLap.clear();
  resetAdapterState();
});

test("flags come as bits, as their text or by name", () => {
  expect([["Yellow-WAVING", "green"], "12", 0x4008, "no such flag", undefined].map(normalizeFlags)).toEqual([
    0x104, 12, 0x4008, 0, 0,
  ]);
  expect(["23 laps", "", 7, null].map(toNum)).toEqual([23, null, 7, null]);
});

test("whoever sees a new session first, the old one's modes and best laps are gone", () => {
  noteSession(1);
  Object.assign(state, { _prevLeaderLap: 20, towerMode: "surname", isCheckered: true });
  previousBestLap.set(4, 83.4);
  applyTelemetry({ SessionNum: 2, SessionState: 4, SessionFlags: 4 });
  expect(state).toMatchObject({ sessionNum: 2, _prevLeaderLap: -1, towerMode: "normal", isCheckered: false });
  expect(previousBestLap.size).toBe(0);
});

test("a page that was just loaded keeps the mode that the operator had chosen", () => {
  state.towerMode = "tyreAge";
  applyTelemetry({ SessionNum: 2, SessionState: 4 });
  expect(state).toMatchObject({ sessionNum: 2, towerMode: "tyreAge" });
});

test("a race's clock is held at its flag, a qualifying's runs on", () => {
  Object.assign(state, { mode: "RACE", sessionNum: 0, sessionTimeRemain: 4 });
  applyTelemetry({ SessionNum: 0, SessionState: 5, SessionTimeRemain: 3 });
  expect(state).toMatchObject({ sessionTimeRemain: 0, sessionTimeFrozen: true });
  Object.assign(state, { mode: "QUALIFY", sessionTimeRemain: 12 });
  applyTelemetry({
    SessionNum: 0,
    SessionState: 5,
    SessionTimeRemain: 0,
    SessionTime: 3590,
    SessionTimeTotal: 3600,
  });
  expect(state).toMatchObject({ sessionTimeRemain: 10, sessionTimeFrozen: false });
});

test("a driver keeps flag and colours that a later list lacks, another driver in his car does not get his flag", () => {
  const list = (...Drivers: DriverEntry[]) => applySessionInfo({ DriverInfo: { Drivers } });
  const car = { CarIdx: 3, CarDesignStr: "1,ff0000,00ff00" };
  list({ ...car, UserName: "Ada Halvorsen", FlairName: "Norway" });
  list();
  expect(driverByIdx.size).toBe(0);
  list({ ...car, UserName: "Ada Halvorsen" });
  expect(driverByIdx.get(3)).toMatchObject({ surname: "Halvorsen", flairName: "Norway" });
  list({ CarIdx: 3, UserName: "Teo Moreira" });
  expect(driverByIdx.get(3)).toMatchObject({ flairName: "", colors: { primary: "#FF0000" } });
  list({ CarIdx: 0, UserName: "Course Car", CarIsPaceCar: 1 });
  expect(driverByIdx.get(0)).toMatchObject({ name: "Pace Car", isPaceCar: true });
});
