// Which overtakes are worth seeing again: won in a fight, and not undone at once.

import type { LivePositionsRecord, Position } from "../../../contract/positions";
import { isUnderCaution } from "../timing/caution";
import type { KeyMoment } from "./key-moment";
import type { RaceEvent } from "./race-events";

/** Until then a pass may be undone. */
const PASS_HOLDS_S = 3;
/** So long after the pits a car is still slow, and nobody fights with it. */
const OUT_OF_PITS_S = 3;
/** After a green flag everybody passes everybody. */
const SETTLES_IN_S = 30;

export function isFight(
  { carIdx, passedCarIdx }: Extract<RaceEvent, { kind: "overtake" }>,
  live: LivePositionsRecord,
  { greenAt, leftPitsAt }: { greenAt: number; leftPitsAt: ReadonlyMap<number, number> },
): boolean {
  const { sessionTime: now, sessionFlags } = live.meta;
  const hasSettled = now - greenAt >= SETTLES_IN_S && !isUnderCaution(sessionFlags);
  const isUpToSpeed = now - (leftPitsAt.get(passedCarIdx) ?? 0) >= OUT_OF_PITS_S;
  const isWithinClass = placed(carIdx, live)?.carClassId === placed(passedCarIdx, live)?.carClassId;
  return hasSettled && isUpToSpeed && isWithinClass;
}

export function fateOf(pass: KeyMoment, live: LivePositionsRecord): "open" | "holds" | "undone" {
  const [ahead, behind] = pass.cars.map(({ carIdx }) => placed(carIdx, live));
  // Whoever slows down to drive into the pits was not overtaken.
  if (!ahead || !behind || ahead.pos >= behind.pos || behind.isInPit) return "undone";
  return live.meta.sessionTime - pass.sessionTime < PASS_HOLDS_S ? "open" : "holds";
}

function placed(carIdx: number, live: LivePositionsRecord): Position | undefined {
  return live.positions.find((position) => position.carIdx === carIdx);
}
