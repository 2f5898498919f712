// The running order of one class, for regions that show the player's class only. It is made from the record of the
// whole field, so that recorded moments can be limited afterwards too.

import type { LivePositions } from "../../../contract/positions";
import { withOverallBests } from "../../../public/js/laptiming/bests";
import { canBeCaught, type GapOf, lapOf, placeInOrder, sessionBestLap } from "./places";

/** What the record itself doesn't hold. Recorded moments have to do without. */
export interface LiveKnowledge {
  gapOf: GapOf;
  nameOf(carIdx: number): string | undefined;
}

export function limitToClass(
  live: LivePositions,
  carClassId: number,
  knowledge?: LiveKnowledge,
): LivePositions {
  const classmates = live.positions
    .filter((position) => position.carClassId === carClassId)
    .map((position) => ({ ...position }));
  const leader = classmates[0];
  if (!leader) return { ...live, positions: [] };
  placeInOrder(classmates, live.meta.mode, knowledge?.gapOf ?? gapsOfRecord(live));

  const limited: LivePositions = {
    ...live,
    positions: classmates,
    meta: { ...live.meta, leaderLap: lapOf(leader), ...sessionBestLap(classmates, knowledge?.nameOf) },
  };
  if (live.sectorData) {
    const { cars } = live.sectorData;
    limited.sectorData = withOverallBests(
      Object.fromEntries(classmates.flatMap(({ carIdx }) => (cars[carIdx] ? [[carIdx, cars[carIdx]]] : []))),
    );
  }
  return limited;
}

/**
 * The record knows how far each car is behind the next one, and behind the overall leader. From the latter's gaps those
 * between two cars of the class can be told, but at the leader's pace, which may be that of a quicker class.
 */
function gapsOfRecord({ positions, meta }: LivePositions): GapOf {
  const recorded = new Map(positions.map((position) => [position.carIdx, position]));
  const carAhead = new Map<number, number>();
  let next = -1;
  for (const position of positions) {
    carAhead.set(position.carIdx, next);
    if (canBeCaught(position, meta.mode)) next = position.carIdx;
  }
  const leadersLap = positions[0]?.bestLapTime;
  return (ahead, { carIdx }) => {
    const { interval, gapToLeader, bestLapTime } = recorded.get(carIdx)!;
    if (carAhead.get(carIdx) === ahead.carIdx) return interval;
    const aheadGap = recorded.get(ahead.carIdx)!.gapToLeader;
    if (gapToLeader === undefined || aheadGap === undefined) return undefined;
    const pace = meta.mode === "RACE" && bestLapTime && leadersLap ? bestLapTime / leadersLap : 1;
    return Math.max(0, (gapToLeader - aheadGap) * pace);
  };
}
