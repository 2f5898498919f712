// Who drives in the session, for whoever chooses among them in the panel.

import type { EntryListDriver } from "../../../contract/bridge";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { isSpectatorFlag } from "../../../public/js/spectator-filter";

export function entryListOf({ DriverInfo }: SessionInfoRecord): EntryListDriver[] {
  return (DriverInfo?.Drivers ?? [])
    .filter((driver) => !isSpectatorFlag(driver.CarIsPaceCar) && !isSpectatorFlag(driver.IsSpectator))
    .map(({ CarNumber = "", UserName = "" }) => ({ carNumber: String(CarNumber), name: String(UserName) }));
}
