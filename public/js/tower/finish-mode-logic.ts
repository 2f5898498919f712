// Whether everybody is home: the tower shows names alone from then on.

import type { Position } from "../../../contract/positions";

/** A car that retired never takes the flag: nobody waits for it. */
export function allEligibleDriversFinished<Entry extends Partial<Position>>(
  positions: readonly Entry[],
  isEligible: (entry: Entry) => boolean,
): boolean {
  const awaited = positions.filter(
    (entry) => isEligible(entry) && (entry.isFinished === true || entry.pitStatus !== "out"),
  );
  return awaited.length > 0 && awaited.every((entry) => entry.isFinished === true);
}
