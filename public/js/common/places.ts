// Who has a place, and who takes part. Everybody stands somewhere in the running order, but before a race only a time is worth a
// place.

import type { Position, SessionMode } from "../../../contract/positions";

export function hasPlace({ bestLapTime }: Partial<Position>, mode: SessionMode | "" | undefined): boolean {
  return mode === "RACE" || !mode || Number(bestLapTime) > 0;
}

/** Neither out of the session nor gone from it for the moment: whoever has left fights with nobody. */
export function takesPart({ pitStatus }: { pitStatus?: Position["pitStatus"] | undefined }): boolean {
  return pitStatus !== "out" && pitStatus !== "gone";
}
