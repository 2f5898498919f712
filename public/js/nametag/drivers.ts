// The drivers that the tag can name, as the simulator's session document lists them.

import {
  type DriverColors,
  firstNameOf,
  parseDriverColors,
  repairUtf8Mojibake,
  safeDriverName,
  surnameOf,
} from "../driver-format";
import {
  dynamicField,
  isPaceCarRecord,
  type SessionInfoSource,
  unwrapSessionInfo,
} from "../laptiming/session-info";
import { isSpectatorFlag } from "../spectator-filter";

export interface NameTagDriver {
  name: string;
  /** In capitals. */
  surname: string;
  firstName: string;
  /** Text: "07" and "7" are two cars. */
  carNumber: string;
  flairName: string;
  isPaceCar: boolean;
  isSpectator: boolean;
  colors: DriverColors;
}

const PACE_CAR = "Pace Car";

export function readDrivers(sessionInfo: SessionInfoSource): Map<number, NameTagDriver> {
  const drivers = new Map<number, NameTagDriver>();
  const entries = unwrapSessionInfo(sessionInfo).DriverInfo?.Drivers;
  (Array.isArray(entries) ? entries : []).forEach((entry, at) => {
    const get = (key: string) => dynamicField(entry, key, at + 1);
    const carIdx = Number(get("CarIdx") ?? Number.NaN);
    if (!Number.isFinite(carIdx)) return;
    const ownName = safeDriverName(get("UserName") || get("TeamName"));
    const carNumber = String(get("CarNumber") ?? "");
    const isPaceCar = isPaceCarRecord(get, ownName, carNumber);
    const name = isPaceCar ? PACE_CAR : ownName;
    drivers.set(carIdx, {
      name,
      surname: surnameOf(name).toLocaleUpperCase(),
      firstName: firstNameOf(name),
      carNumber,
      flairName: repairUtf8Mojibake(get("FlairName")),
      isPaceCar,
      isSpectator: isSpectatorFlag(get("IsSpectator")),
      colors: parseDriverColors(get("CarDesignStr")),
    });
  });
  return drivers;
}

/** Changes when the card would look different. */
export function driverSignature({ name, carNumber, flairName, colors }: NameTagDriver): string {
  return [name, carNumber, flairName, JSON.stringify(colors)].join("|");
}
