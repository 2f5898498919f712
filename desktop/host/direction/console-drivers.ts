// The drivers as the Director Cut page lists them, in the order of the race.

import type { DirectorDriver } from "../../../contract/director";
import type { LivePositionsRecord } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { type Telemetry, TRACK_SURFACES } from "../../../contract/telemetry";
import { driversOf } from "../drivers";

export function driverEntries(
  session: SessionInfoRecord,
  live: LivePositionsRecord,
  ofClass: (carClassId: number) => LivePositionsRecord,
  { CarIdxTrackSurface }: Telemetry,
): DirectorDriver[] {
  const entries = new Map((session.DriverInfo?.Drivers ?? []).map((entry) => [entry.CarIdx, entry]));
  const classes = new Set(live.positions.map(({ carClassId }) => carClassId));
  const inClass = new Map(
    [...classes].flatMap((id) =>
      ofClass(id).positions.map((position, at) => [position.carIdx, { position, at }]),
    ),
  );
  const known = driversOf(session);
  return live.positions.flatMap(({ carIdx, pos, lapsComplete, ...car }): DirectorDriver[] => {
    const entry = entries.get(carIdx);
    const driver = known.get(carIdx);
    const mate = inClass.get(carIdx);
    if (!entry || !driver) return [];
    const { gapToLeader: gap, interval, lapsBehind = 0 } = mate?.position ?? {};
    return [
      {
        carIdx,
        carNumber: driver.carNumber,
        name: driver.name,
        position: pos,
        lap: lapsComplete + 1,
        carName: String(entry.CarScreenNameShort ?? ""),
        carClassId: car.carClassId,
        carClassName: String(entry.CarClassShortName ?? ""),
        carClassColor: Number(entry.CarClassColor ?? 0),
        license: String(entry["LicString"] ?? ""),
        licenseColor: Number(entry["LicColor"] ?? 0),
        iRating: Number(entry["IRating"] ?? 0),
        classPosition: (mate?.at ?? 0) + 1,
        lapsBehind,
        lapDistPct: car.lapDistPct,
        isInPit: car.isInPit,
        isFinished: car.isFinished,
        isOut: car.isOut,
        isOffTrack: CarIdxTrackSurface[carIdx] === TRACK_SURFACES.OffTrack,
        ...(gap !== undefined && { gap }),
        ...(interval !== undefined && { interval }),
        ...(car.lastLapTime !== undefined && { lastLapTime: car.lastLapTime }),
        ...(car.bestLapTime !== undefined && { bestLapTime: car.bestLapTime }),
      },
    ];
  });
}
