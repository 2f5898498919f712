// The sector times of all cars, measured by the same code as on the lap-timing cards.

import type { CarSectors, LapClock, SectorData } from "../../../contract/positions";
import { MAX_CARS, type Telemetry } from "../../../contract/telemetry";
import {
  createLapBests,
  recordLap,
  recordSector,
  withOverallBests,
} from "../../../public/js/laptiming/bests";
import { isSameTime } from "../../../public/js/laptiming/lap-time-rules";
import {
  createCarTimingState,
  type LapTimingKeeper,
  settleLap,
  timeCar,
} from "../../../public/js/laptiming/timing";
import type { Car } from "./car";

export interface SectorTiming {
  step(frame: Telemetry, cars: readonly Car[], isRace: boolean): void;
  /** Nobody has seen how the running laps went on. Bests stay. */
  beginAfresh(): void;
  data(cars: readonly Car[]): SectorData;
  clocks(cars: readonly Car[]): Record<number, LapClock>;
  /** What it all follows from, as plain data. */
  readonly measured: MeasuredSectors;
}

const nothingMeasured = () => ({
  states: Array.from({ length: MAX_CARS }, createCarTimingState),
  bests: createLapBests(),
  outLapCars: new Set<number>(),
});
export type MeasuredSectors = ReturnType<typeof nothingMeasured>;

export function createSectorTiming(measured = nothingMeasured()): SectorTiming {
  const { states, bests, outLapCars } = measured;

  const keeper: LapTimingKeeper = {
    presentationNow: 0,
    rawReplay: false,
    isRace: false,
    outLapCars,
    lapResultReferenceTime: null,
    bestLapOf: (carIdx) => bests.personalBestLap.get(carIdx) ?? null,
    computeBestDelta: () => null,
    recordSector: (carIdx, sector, time) => recordSector(bests, carIdx, sector, time),
    recordLap: (carIdx, lapTime, sectors) => recordLap(bests, carIdx, lapTime, sectors),
  };

  function sectorsOf({ entrant, bestLapTime }: Car): CarSectors {
    const times = bests.personalBest.get(entrant.carIdx);
    const best = bests.measuredLaps.get(entrant.carIdx);
    const isBestMeasured = best && bestLapTime !== undefined && isSameTime(best.lapTime, bestLapTime);
    return {
      sectors: [finiteOrNull(times?.[0]), finiteOrNull(times?.[1]), finiteOrNull(times?.[2])],
      bestLap: bestLapTime ?? null,
      bestLapSectors: isBestMeasured ? best.sectors : null,
      excluded: entrant.isSpectator,
    };
  }

  return {
    measured,
    step(frame, cars, isRace) {
      keeper.isRace = isRace;
      keeper.presentationNow = frame.SessionTime * 1000;
      for (const { entrant } of cars) {
        const state = states[entrant.carIdx]!;
        timeCar(entrant.carIdx, state, frame, keeper);
        settleLap(entrant.carIdx, state, frame, keeper);
      }
    },
    beginAfresh() {
      for (const carIdx of states.keys()) states[carIdx] = createCarTimingState();
      outLapCars.clear();
    },
    data: (cars) =>
      withOverallBests(Object.fromEntries(cars.map((car) => [car.entrant.carIdx, sectorsOf(car)]))),
    clocks: (cars) =>
      Object.fromEntries(
        cars.map(({ entrant: { carIdx } }) => {
          const { lapStart, sectorStart, sector, sectors, _invalidLap, _initLap = false } = states[carIdx]!;
          const clock: LapClock = {
            ls: lapStart,
            ss: sectorStart,
            s: sector,
            st: [...sectors],
            iv: _invalidLap,
            il: _initLap,
          };
          return [carIdx, clock];
        }),
      ),
  };
}

function finiteOrNull(time: number | undefined): number | null {
  return time !== undefined && Number.isFinite(time) ? time : null;
}
