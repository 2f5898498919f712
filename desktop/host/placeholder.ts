// A few cars going round, until the simulated weekend and the timing stand in their place.

import type { LivePositions, Position } from "../../contract/positions";
import type { SessionInfoRecord } from "../../contract/session-info";
import { MAX_CARS, type Telemetry } from "../../contract/telemetry";
import type { Simulator } from "./simulator/simulator";
import type { Timing } from "./timing/timing";

const NAMES = ["Mara Voss", "Teo Lindqvist", "Iris Amaro", "Jonas Hale", "Nadia Ferro", "Owen Pike"];
const LAP_SECONDS = 90;

const everyCar = <Value>(value: (car: number) => Value) =>
  Array.from({ length: MAX_CARS }, (_, car) => value(car));
const driven = (car: number, time: number) => (car < NAMES.length ? time / (LAP_SECONDS + car * 0.4) : -1);

export function createPlaceholderSimulator(): Simulator {
  let timer: NodeJS.Timeout | undefined;
  const session: SessionInfoRecord = {
    WeekendInfo: { TrackID: 341, TrackDisplayName: "Placeholder" },
    SessionInfo: {
      CurrentSessionNum: 0,
      Sessions: [{ SessionNum: 0, SessionType: "Race", SessionName: "RACE" }],
    },
    DriverInfo: {
      DriverCarIdx: 0,
      Drivers: NAMES.map((UserName, CarIdx) => ({
        CarIdx,
        UserName,
        CarNumber: `${CarIdx + 1}`,
        CarClassID: 1,
        CarClassEstLapTime: LAP_SECONDS,
        CarIsPaceCar: 0,
        IsSpectator: 0,
      })),
    },
  };
  return {
    connected: true,
    start({ onFrame, onConnection }) {
      const startedAt = Date.now();
      onConnection(true);
      onFrame({ telemetry: telemetryAt(0), sessionText: JSON.stringify(session) });
      timer = setInterval(() => onFrame({ telemetry: telemetryAt((Date.now() - startedAt) / 1000) }), 62);
    },
    stop: () => clearInterval(timer),
    send() {},
  };
}

function telemetryAt(time: number): Telemetry {
  return {
    SessionNum: 0,
    SessionTime: time,
    SessionTimeRemain: 3600 - time,
    SessionTimeTotal: 3600,
    SessionState: 4,
    SessionFlags: 4,
    SessionUniqueID: 1,
    CamCarIdx: 0,
    PlayerCarIdx: 0,
    CarIdxLap: everyCar((car) => Math.floor(driven(car, time)) + 1),
    CarIdxLapDistPct: everyCar((car) => (car < NAMES.length ? driven(car, time) % 1 : -1)),
    CarIdxTrackSurface: everyCar((car) => (car < NAMES.length ? 3 : -1)),
    CarIdxClass: everyCar(() => 1),
  } as Telemetry;
}

export function createPlaceholderTiming(): Timing {
  let latest: LivePositions;
  return {
    step(telemetry, session) {
      const time = telemetry.SessionTime;
      const positions = (session.DriverInfo?.Drivers ?? []).map((_, car) => {
        const raceDistance = driven(car, time);
        return {
          carIdx: car,
          carClassId: 1,
          pos: car + 1,
          raceDistance,
          gapToLeader: (driven(0, time) - raceDistance) * LAP_SECONDS,
          interval: car ? (driven(car - 1, time) - raceDistance) * LAP_SECONDS : 0,
          lapsBehind: 0,
          lapsComplete: Math.floor(raceDistance),
          tyreAge: 0,
          pitStops: 0,
          pitStatus: null,
          isInPit: false,
          isOutLap: false,
          isFinished: false,
          isOut: false,
          penaltyFlag: null,
          lapDistPct: raceDistance % 1,
          estTime: (raceDistance % 1) * LAP_SECONDS,
        } satisfies Position;
      });
      latest = {
        positions,
        meta: {
          mode: "RACE",
          sessionNum: 0,
          sessionTime: time,
          sessionTimeTotal: 3600,
          sessionTimeRemain: 3600 - time,
          sessionState: 4,
          sessionLapsRemainEx: 32767,
          sessionLapsTotal: 0,
          leaderLap: Math.floor(driven(0, time)) + 1,
          raceIsLapBased: false,
          preStart: false,
          raceOver: false,
          showGaps: true,
          isCheckered: false,
          sessionFlags: 4,
          camCarIdx: 0,
          trackHazard: { active: false, explicitYellow: false, hazards: [] },
        },
      };
    },
    positions: () => latest,
    positionsOfClass: () => latest,
    reset() {},
  };
}
