// The drivers that a session document lists, read once for each document: it changes only when somebody crosses the line.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { type NameTagDriver, readDrivers } from "../../../public/js/nametag/drivers";

const known = new WeakMap<SessionInfoRecord, ReadonlyMap<number, NameTagDriver>>();

export function driversOf(session: SessionInfoRecord): ReadonlyMap<number, NameTagDriver> {
  const drivers = known.get(session) ?? readDrivers(session);
  known.set(session, drivers);
  return drivers;
}
