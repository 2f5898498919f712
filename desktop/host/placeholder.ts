// Cars in the order of their distance, until the timing stands in its place.

import type { LivePositions, Position } from "../../contract/positions";
import type { Timing } from "./timing/timing";

export function createPlaceholderTiming(): Timing {
  let latest: LivePositions;
  return {
    step(telemetry, session) {
      const time = telemetry.SessionTime;
      const distance = (car: number) => telemetry.CarIdxLapCompleted[car]! + telemetry.CarIdxLapDistPct[car]!;
      const cars = (session.DriverInfo?.Drivers ?? [])
        .map(({ CarIdx = 0 }) => CarIdx)
        .filter((car) => telemetry.CarIdxLapDistPct[car]! >= 0)
        .sort((one, other) => distance(other) - distance(one));
      const positions = cars.map((car, place) => {
        const raceDistance = distance(car);
        return {
          carIdx: car,
          carClassId: telemetry.CarIdxClass[car]!,
          pos: place + 1,
          raceDistance,
          gapToLeader: (distance(cars[0]!) - raceDistance) * 90,
          interval: place ? (distance(cars[place - 1]!) - raceDistance) * 90 : 0,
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
          estTime: (raceDistance % 1) * 90,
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
          leaderLap: telemetry.CarIdxLap[cars[0]!]!,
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
