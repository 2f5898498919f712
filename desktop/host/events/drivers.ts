// The drivers that a session document lists, read once for each document: it changes only when somebody crosses the line.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { type DriverList, readDrivers } from "../../../public/js/drivers";

const known = new WeakMap<SessionInfoRecord, DriverList>();

export function driversOf(session: SessionInfoRecord): DriverList {
  const drivers = known.get(session) ?? readDrivers(session);
  known.set(session, drivers);
  return drivers;
}
