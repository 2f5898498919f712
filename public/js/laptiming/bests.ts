// The bests of a session, as host and lap-timing page both keep them: who drove the fastest sectors and laps.

import {
  type CarSectors,
  SECTOR_MODEL,
  type SectorData,
  type SectorTimes,
} from "../../../contract/positions";
import { nextCompletedLapReference } from "./lap-time-rules";
import { MEASURED_WITHIN_S } from "./lap-time-texts";

type Times = [number, number, number];

/** Above the best lap. Whoever drives its car as fast as that is named as its holder from then on. */
const HOLDER_WITHIN_S = 1.5;

export interface MeasuredLap {
  lapTime: number;
  sectors: SectorTimes | null;
}

/** The whole record travels in the cards' checkpoints, under these names. Times are seconds, Infinity for none. */
export interface LapBests {
  personalBest: Map<number, Times>;
  personalBestLap: Map<number, number>;
  /** Each car's best lap of those whose official time was awaited. No sectors when the measured ones are of another lap. */
  measuredLaps: Map<number, MeasuredLap>;
  overallBest: Times;
  /** Car index of each, -1 for none. */
  overallBestHolder: [number, number, number];
  overallBestLap: number;
  overallBestLapCarIdx: number;
  overallBestLapDriver: string;
  /** The fastest lap of which all three sectors were measured. */
  bestLapSectors: SectorTimes;
  bestLapSectorsCarIdx: number;
  bestLapSectorsLapTime: number;
  /** The best completed lap so far, that the next one is compared with. */
  lapResultReferenceTime: number | null;
}

export function createLapBests(): LapBests {
  return {
    personalBest: new Map(),
    personalBestLap: new Map(),
    measuredLaps: new Map(),
    overallBest: noTimes(),
    overallBestHolder: [-1, -1, -1],
    overallBestLap: Number.POSITIVE_INFINITY,
    overallBestLapCarIdx: -1,
    overallBestLapDriver: "",
    bestLapSectors: [null, null, null],
    bestLapSectorsCarIdx: -1,
    bestLapSectorsLapTime: Number.POSITIVE_INFINITY,
    lapResultReferenceTime: null,
  };
}

/** Who drives an equal time later does not take the best away. */
export function recordSector(bests: LapBests, carIdx: number, sector: number, time: number): void {
  let own = bests.personalBest.get(carIdx);
  if (!own) bests.personalBest.set(carIdx, (own = noTimes()));
  if (time < own[sector]!) own[sector] = time;
  if (time < bests.overallBest[sector]!) {
    bests.overallBest[sector] = time;
    bests.overallBestHolder[sector] = carIdx;
  }
}

/** A lap whose time is official. `sectors` is empty when the measured ones belong to another lap. */
export function recordLap(
  bests: LapBests,
  carIdx: number,
  lapTime: number,
  sectors: readonly number[],
  driver = "",
): void {
  if (lapTime < bests.bestLapSectorsLapTime && sectors.every((time) => Number.isFinite(time) && time > 0)) {
    bests.bestLapSectors = [sectors[0] ?? null, sectors[1] ?? null, sectors[2] ?? null];
    bests.bestLapSectorsCarIdx = carIdx;
    bests.bestLapSectorsLapTime = lapTime;
  }
  if (isFaster(lapTime, bests.measuredLaps.get(carIdx)?.lapTime)) {
    const [first, second, third] = sectors;
    const isWhole = first && second && third;
    bests.measuredLaps.set(carIdx, { lapTime, sectors: isWhole ? [first, second, third] : null });
  }
  if (isFaster(lapTime, bests.personalBestLap.get(carIdx))) bests.personalBestLap.set(carIdx, lapTime);
  const isHolder = bests.overallBestLapCarIdx === carIdx;
  if (lapTime < bests.overallBestLap || (isHolder && lapTime <= bests.overallBestLap + HOLDER_WITHIN_S)) {
    bests.overallBestLap = Math.min(bests.overallBestLap, lapTime);
    bests.overallBestLapCarIdx = carIdx;
    // In a team car the next driver may sit at the wheel by now.
    bests.overallBestLapDriver = driver;
  }
  bests.lapResultReferenceTime = nextCompletedLapReference(bests.lapResultReferenceTime, lapTime);
}

/**
 * False while nobody has seen the sectors of the best lap: who drives alone hears of the others by their results, and would have each
 * of his own sectors for the best of all.
 */
export function areBestSectorsKnown({
  personalBest,
  overallBestLap,
  overallBestLapCarIdx,
}: Pick<LapBests, "personalBest" | "overallBestLap" | "overallBestLapCarIdx">): boolean {
  const [first, second, third] = personalBest.get(overallBestLapCarIdx) ?? noTimes();
  return first + second + third <= overallBestLap + MEASURED_WITHIN_S;
}

/** The same with one class alone: a lap is compared within its own. */
export function limitBests(bests: LapBests, classmates: ReadonlySet<number>): LapBests {
  const ofClass = <Value>(values: ReadonlyMap<number, Value>) =>
    new Map([...values].filter(([carIdx]) => classmates.has(carIdx)));
  const limited: LapBests = {
    ...createLapBests(),
    personalBest: ofClass(bests.personalBest),
    personalBestLap: ofClass(bests.personalBestLap),
    measuredLaps: ofClass(bests.measuredLaps),
  };
  for (const [carIdx, times] of limited.personalBest) {
    for (const [sector, time] of times.entries()) {
      if (!(time < limited.overallBest[sector]!)) continue;
      limited.overallBest[sector] = time;
      limited.overallBestHolder[sector] = carIdx;
    }
  }
  for (const [carIdx, time] of limited.personalBestLap) {
    if (!(time < limited.overallBestLap)) continue;
    limited.overallBestLap = time;
    limited.overallBestLapCarIdx = carIdx;
  }
  return limited;
}

/** The bests among these cars, be they the whole field or one class. */
export function withOverallBests(cars: Record<number, CarSectors>): SectorData {
  const data: SectorData = {
    model: SECTOR_MODEL,
    overallBest: [null, null, null],
    overallBestHolder: [-1, -1, -1],
    overallBestLap: null,
    overallBestLapCarIdx: -1,
    overallBestLapSectors: null,
    cars,
  };
  for (const [key, car] of Object.entries(cars)) {
    if (car.excluded) continue;
    const carIdx = Number(key);
    car.sectors.forEach((time, sector) => {
      if (!isFaster(time, data.overallBest[sector])) return;
      data.overallBest[sector] = time;
      data.overallBestHolder[sector] = carIdx;
    });
    if (isFaster(car.bestLap, data.overallBestLap)) {
      data.overallBestLap = car.bestLap;
      data.overallBestLapCarIdx = carIdx;
      data.overallBestLapSectors = car.bestLapSectors;
    }
  }
  return data;
}

/** Nobody has driven a time that is missing, or 0. */
export function isFaster(time: number | null | undefined, best: number | null | undefined): time is number {
  return typeof time === "number" && time > 0 && time < (best ?? Number.POSITIVE_INFINITY);
}

function noTimes(): Times {
  return [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
}
