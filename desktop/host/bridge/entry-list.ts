// Who drives in the session, for whoever chooses among them in the panel. Some come late.

import type { EntryListDriver } from "../../../contract/bridge";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { isSpectatorFlag } from "../../../public/js/spectator-filter";

export interface EntryList {
  readonly drivers: readonly EntryListDriver[];
  /** For every frame. */
  follow(session: SessionInfoRecord): void;
}

export function createEntryList(onChange: (drivers: readonly EntryListDriver[]) => void): EntryList {
  let read: SessionInfoRecord | undefined;
  let drivers: readonly EntryListDriver[] = [];
  return {
    get drivers() {
      return drivers;
    },
    follow(session) {
      // The simulator tells of the session anew whenever anything in it has changed.
      if (session === read) return;
      read = session;
      const next = driversOf(session);
      if (JSON.stringify(next) === JSON.stringify(drivers)) return;
      drivers = next;
      onChange(drivers);
    },
  };
}

function driversOf({ DriverInfo }: SessionInfoRecord): EntryListDriver[] {
  return (DriverInfo?.Drivers ?? [])
    .filter((driver) => !isSpectatorFlag(driver.CarIsPaceCar) && !isSpectatorFlag(driver.IsSpectator))
    .map(({ CarNumber = "", UserName = "" }) => ({ carNumber: String(CarNumber), name: String(UserName) }));
}
