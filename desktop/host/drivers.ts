// The drivers that a session document lists, read once for as long as it lists the same: a new document comes with each lap.

import type { SessionInfoRecord } from "../../contract/session-info";
import { carImageUrl } from "../../public/js/common/car-picture";
import { type DriverList, readDrivers } from "../../public/js/common/drivers";
import { dynamicField, listIn, numberIn } from "../../public/js/common/session-document";
import { teamName } from "../../public/js/driver-format-core";

const known = new WeakMap<object, DriverList>();

export function driversOf(session: SessionInfoRecord): DriverList {
  const list = session.DriverInfo ?? session;
  const drivers = known.get(list) ?? readDrivers(session);
  known.set(list, drivers);
  return drivers;
}

/** The address of the picture that shows this car. */
export function carPicture(carIdx: number, session: SessionInfoRecord): string {
  return carImageUrl(...entryOf(carIdx, session));
}

export function isTeamEvent({ WeekendInfo }: SessionInfoRecord): boolean {
  return numberIn(WeekendInfo?.["TeamRacing"]) === 1;
}

/** The name of the team whose drivers share this car; nothing for whoever drives for himself. */
export function teamOf(carIdx: number, session: SessionInfoRecord): string {
  const [entry, index] = entryOf(carIdx, session);
  const name = isTeamEvent(session) ? String(dynamicField(entry, "TeamName", index) ?? "").trim() : "";
  return name && teamName(name);
}

function entryOf(carIdx: number, session: SessionInfoRecord) {
  const entries = listIn(session.DriverInfo?.Drivers);
  const at = entries.findIndex((entry, at) => numberIn(dynamicField(entry, "CarIdx", at + 1)) === carIdx);
  return [entries[at], at + 1] as const;
}
