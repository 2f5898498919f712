// The bests of a session, as host and lap-timing page both keep them: who drove the fastest sectors and laps.

import type { SectorTimes } from "../../../contract/positions";
import { nextCompletedLapReference } from "./timing";

type Times = [number, number, number];

/** The whole record travels in the cards' checkpoints, under these names. Times are seconds, Infinity for none. */
export interface LapBests {
  personalBest: Map<number, Times>;
  personalBestLap: Map<number, number>;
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
  if (lapTime < (bests.personalBestLap.get(carIdx) ?? Number.POSITIVE_INFINITY)) {
    bests.personalBestLap.set(carIdx, lapTime);
  }
  const isHolder = bests.overallBestLapCarIdx === carIdx;
  if (lapTime < bests.overallBestLap || (isHolder && lapTime <= bests.overallBestLap + 1.5)) {
    bests.overallBestLap = Math.min(bests.overallBestLap, lapTime);
    bests.overallBestLapCarIdx = carIdx;
    // In a team car the next driver may sit at the wheel by now.
    bests.overallBestLapDriver = driver;
  }
  bests.lapResultReferenceTime = nextCompletedLapReference(bests.lapResultReferenceTime, lapTime);
}

function noTimes(): Times {
  return [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
}
