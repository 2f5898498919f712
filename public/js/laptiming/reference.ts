// Which lap the cards compare with: the session's best, with its sectors where somebody measured them.

import type { SectorData, SectorTimes } from "../../../contract/positions";
import type { LapBests } from "./bests";
import { isPositive, isSameTime } from "./lap-time-rules";
import type { CarTimingState } from "./timing";

/** Everybody who may know the best lap. Each part may be missing. */
export interface LapReferenceContext
  extends Partial<
    Pick<
      LapBests,
      | "personalBestLap"
      | "measuredLaps"
      | "overallBest"
      | "overallBestLap"
      | "overallBestLapCarIdx"
      | "bestLapSectors"
      | "bestLapSectorsCarIdx"
      | "bestLapSectorsLapTime"
    >
  > {
  /** The host's. It names the reference car whenever it has one. */
  serverBestLap?: { time: number | null; carIdx: number; driver?: string } | null;
  telemetryBestLapTimes?: readonly number[] | null;
  serverSectorData?: SectorData | null;
}

/** -1 when nobody has driven a lap. */
export function findBestLapCarIdx(context: LapReferenceContext): number {
  const { serverBestLap } = context;
  if (serverBestLap && serverBestLap.carIdx >= 0 && isPositive(serverBestLap.time))
    return serverBestLap.carIdx;

  let best = Number.POSITIVE_INFINITY;
  let bestCarIdx = -1;
  const laps = [...(context.personalBestLap ?? []), ...(context.telemetryBestLapTimes ?? []).entries()];
  for (const [carIdx, time] of laps) {
    if (isPositive(time) && time < best) [best, bestCarIdx] = [time, carIdx];
  }
  return bestCarIdx >= 0 ? bestCarIdx : (context.overallBestLapCarIdx ?? -1);
}

export function referenceLeaderLapTime(context: LapReferenceContext): number | null {
  const carIdx = findBestLapCarIdx(context);
  if (carIdx < 0) return null;
  const { serverBestLap, serverSectorData } = context;
  const times = [
    serverBestLap?.carIdx === carIdx && serverBestLap.time,
    context.personalBestLap?.get(carIdx),
    context.telemetryBestLapTimes?.[carIdx],
    serverSectorData?.overallBestLapCarIdx === carIdx && serverSectorData.overallBestLap,
    context.overallBestLapCarIdx === carIdx && context.overallBestLap,
  ];
  return times.find(isPositive) ?? null;
}

/** The reference lap's sectors. Those of another lap, however good, would make the splits lie. */
export function bestSessionSectors(context: LapReferenceContext): SectorTimes {
  const carIdx = findBestLapCarIdx(context);
  const lapTime = referenceLeaderLapTime(context);
  const { serverSectorData: server } = context;
  const ofCar = server?.cars?.[carIdx];
  const measured = context.measuredLaps?.get(carIdx);
  const sources: [sectors: SectorTimes | null | undefined, lapTime: unknown][] = [
    [ofCar?.bestLapSectors, ofCar?.bestLap],
    [measured?.sectors, measured?.lapTime],
    [server?.overallBestLapCarIdx === carIdx ? server.overallBestLapSectors : null, server?.overallBestLap],
    [context.bestLapSectorsCarIdx === carIdx ? context.bestLapSectors : null, context.bestLapSectorsLapTime],
  ];
  const found = sources.find(
    ([sectors, time]) =>
      lapTime !== null &&
      isPositive(time) &&
      isSameTime(time, lapTime) &&
      [0, 1, 2].every((sector) => isPositive(sectors?.[sector])),
  );
  return found?.[0] ?? [null, null, null];
}

export function findSectorReferenceCarIdx(context: LapReferenceContext): number {
  return bestSessionSectors(context).every(isPositive) ? findBestLapCarIdx(context) : -1;
}

/** The time to beat at the end of a sector: after the second it is the sum of two, after that the lap. */
export function referenceTime(sector: number, context: LapReferenceContext): number | null {
  if (sector !== 0 && sector !== 1) return referenceLeaderLapTime(context);
  return sumUpTo(sector, bestSessionSectors(context));
}

/** Seconds to the reference lap at the end of a sector, negative when faster. */
export function referenceDelta(
  context: LapReferenceContext & {
    carIdx: number;
    upToSector: number;
    carState: Pick<CarTimingState, "sectors"> | null | undefined;
  },
): number | null {
  if (findSectorReferenceCarIdx(context) < 0) return null;
  const driven = sumUpTo(context.upToSector, context.carState?.sectors);
  const reference = sumUpTo(context.upToSector, bestSessionSectors(context));
  return driven === null || reference === null ? null : driven - reference;
}

function sumUpTo(sector: number, times: SectorTimes | null | undefined): number | null {
  const driven = times?.slice(0, sector + 1) ?? [];
  if (driven.length === 0 || !driven.every(isPositive)) return null;
  return driven.reduce((sum, time) => sum + time, 0);
}
