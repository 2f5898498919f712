// The drivers that a session document lists, read once for each document: it changes only when somebody crosses the line.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { carImageUrl } from "../../../public/js/common/car-picture";
import { type DriverList, readDrivers } from "../../../public/js/common/drivers";
import { dynamicField, listIn, numberIn } from "../../../public/js/common/session-document";

const known = new WeakMap<SessionInfoRecord, DriverList>();

export function driversOf(session: SessionInfoRecord): DriverList {
  const drivers = known.get(session) ?? readDrivers(session);
  known.set(session, drivers);
  return drivers;
}

/** The address of the picture that shows this car. */
export function carPicture(carIdx: number, session: SessionInfoRecord): string {
  const entries = listIn(session.DriverInfo?.Drivers);
  const at = entries.findIndex((entry, at) => numberIn(dynamicField(entry, "CarIdx", at + 1)) === carIdx);
  return carImageUrl(entries[at], at + 1);
}
