// What the session document says about the cars, for the running order.

import type { SessionMode } from "../../../contract/positions";
import type { ResultEntry, SessionInfoRecord } from "../../../contract/session-info";
import { MAX_CARS } from "../../../contract/telemetry";
import {
  dynamicField,
  extractSessionBestLaps,
  parseSessionDrivers,
  sessionModeForTiming,
} from "../../../public/js/laptiming/session-info";
import { isSpectatorFlag } from "../../../public/js/spectator-filter";

export interface Entrant {
  carIdx: number;
  name: string;
  carClassId: number;
  isSpectator: boolean;
  /** Seconds that a car of this class needs for a lap. */
  classLapTime: number;
}

export interface Roster {
  /** Null when the document does not say. */
  mode: SessionMode | null;
  trackLengthM: number;
  /** Without the pace car and entries that have no name: neither holds a place. */
  entrants: Entrant[];
  tyreNames: Map<number, string>;
  /** For cars that the simulator no longer reports. */
  results: Map<number, Result>;
  /** From 1, by car index: the grid, for as long as the simulator reports no places. */
  gridPlaces: readonly number[];
}

export interface Result {
  lapsComplete: number;
  bestLapTime: number | undefined;
  /** Still in the session, or in it to the end. */
  isRunning: boolean;
}

const CAR_INDEXES = Array.from({ length: MAX_CARS }, (_, carIdx) => carIdx);
const USUAL_TRACK_M = 5000;
const USUAL_LAP_S = 90;

export function readRoster(session: SessionInfoRecord, sessionNum: number): Roster {
  const { drivers, root } = parseSessionDrivers(session);
  const entries = new Map((root.DriverInfo?.Drivers ?? []).map((entry, at) => fieldsOf(entry, at + 1)));
  return {
    mode: sessionModeForTiming(session, sessionNum),
    trackLengthM: Number.parseFloat(String(root.WeekendInfo?.TrackLength)) * 1000 || USUAL_TRACK_M,
    entrants: drivers
      .filter(([carIdx, driver]) => carIdx in CAR_INDEXES && driver.name !== "" && !driver.isPaceCar)
      .map(([carIdx, { name, carClassId }]) => ({
        carIdx,
        name,
        carClassId: Number(carClassId) || 0,
        isSpectator: isSpectatorFlag(entries.get(carIdx)?.("IsSpectator")),
        classLapTime: Number(entries.get(carIdx)?.("CarClassEstLapTime")) || USUAL_LAP_S,
      })),
    tyreNames: new Map(
      (root.DriverInfo?.DriverTires ?? []).map((tyre) => [
        Number(dynamicField(tyre, "TireIndex")),
        String(dynamicField(tyre, "TireCompoundType") ?? ""),
      ]),
    ),
    results: resultsOf(root, sessionNum),
    gridPlaces: gridPlacesOf(root),
  };
}

function gridPlacesOf(root: SessionInfoRecord): number[] {
  const { Results: qualified } = (root.QualifyResultsInfo ?? {}) as { Results?: ResultEntry[] };
  const places: number[] = [];
  for (const [at, row] of (qualified ?? []).entries()) places[Number(row.CarIdx)] = at + 1;
  return places;
}

function resultsOf(root: SessionInfoRecord, sessionNum: number): Roster["results"] {
  const session = root.SessionInfo?.Sessions?.find((entry) => Number(entry.SessionNum) === sessionNum);
  const bestLaps = new Map(extractSessionBestLaps(root, sessionNum));
  return new Map(
    (session?.ResultsPositions ?? []).map((row) => [
      Number(row.CarIdx),
      {
        lapsComplete: Number(row.LapsComplete) || 0,
        bestLapTime: bestLaps.get(Number(row.CarIdx)),
        isRunning: (row.ReasonOutStr ?? "Running") === "Running",
      },
    ]),
  );
}

function fieldsOf(entry: unknown, index: number): [carIdx: number, field: (key: string) => unknown] {
  const field = (key: string) => dynamicField(entry, key, index);
  return [Number(field("CarIdx")), field];
}
