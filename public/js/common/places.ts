// Who has a place. Everybody stands somewhere in the running order, but before a race only a time is worth one.

import type { Position, SessionMode } from "../../../contract/positions";

export function hasPlace({ bestLapTime }: Partial<Position>, mode: SessionMode | "" | undefined): boolean {
  return mode === "RACE" || !mode || Number(bestLapTime) > 0;
}
