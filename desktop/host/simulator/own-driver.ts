// The operator as a driver. In open practices the simulator lists whoever looks at it as a spectator, also when he drives.

import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";
import { isSpectatorFlag } from "../../../public/js/spectator-filter";
import { isInCar } from "./tape";

export interface OwnDriver {
  /** For every frame, before anybody reads its document. */
  follow(telemetry: Telemetry): void;
  /**
   * The document as it should be: whoever has sat in his car since the event was loaded is a driver in it, and so is whoever has driven a
   * lap before the host came.
   */
  listedIn(record: SessionInfoRecord): SessionInfoRecord;
}

export function createOwnDriver(): OwnDriver {
  let eventId: number | undefined;
  let hasDriven = false;
  return {
    follow(telemetry) {
      if (telemetry.SessionUniqueID !== eventId) hasDriven = false;
      eventId = telemetry.SessionUniqueID;
      hasDriven ||= isInCar(telemetry);
    },
    listedIn: (record) => withOwnDriver(record, hasDriven),
  };
}

/** Nothing while the operator only watches. */
export function playerClassOf({ DriverInfo }: SessionInfoRecord): number | undefined {
  const own = DriverInfo?.Drivers?.find((driver) => driver.CarIdx === DriverInfo.DriverCarIdx);
  return isSpectatorFlag(own?.IsSpectator) ? undefined : own?.CarClassID;
}

const driving = new WeakMap<object, SessionInfoRecord["DriverInfo"]>();

function withOwnDriver(record: SessionInfoRecord, hasDriven: boolean): SessionInfoRecord {
  const { DriverInfo, SessionInfo } = record;
  const isOwn = ({ CarIdx }: { CarIdx?: number }) => CarIdx === DriverInfo?.DriverCarIdx;
  if (!DriverInfo?.Drivers?.some((driver) => isOwn(driver) && isSpectatorFlag(driver.IsSpectator)))
    return record;
  const hasLap = SessionInfo?.Sessions?.some(({ ResultsPositions }) =>
    ResultsPositions?.some((result) => isOwn(result) && Number(result.FastestTime) > 0),
  );
  if (!hasDriven && !hasLap) return record;
  // Others know by the list whether the drivers are still the same.
  const known = driving.get(DriverInfo) ?? {
    ...DriverInfo,
    Drivers: DriverInfo.Drivers.map((driver) => (isOwn(driver) ? { ...driver, IsSpectator: 0 } : driver)),
  };
  driving.set(DriverInfo, known);
  return { ...record, DriverInfo: known };
}
