// The running order of one class, for regions that show the player's class only. It is made from the record of the
// whole field, so that recorded moments can be limited afterwards too.

import type { LivePositions, Position, PositionsMeta, SessionMode } from "../../../contract/positions";
import { withOverallBests } from "./sector-times";

/** Seconds between two cars; undefined when unknown. */
export type GapOf = (ahead: Position, position: Position) => number | undefined;

/** What the record itself doesn't hold. Recorded moments have to do without. */
export interface LiveKnowledge {
  gapOf: GapOf;
  nameOf(carIdx: number): string | undefined;
}

/** Gives these positions, leader first, their places, gaps and laps behind among each other. */
export function placeInOrder(positions: Position[], mode: SessionMode, gapOf: GapOf): void {
  const leader = positions[0];
  /** The next car that is there to be caught: one that was towed away keeps its place for a while. */
  let ahead: Position | undefined;
  positions.forEach((position, at) => {
    position.pos = at + 1;
    position.interval = ahead && gapOf(ahead, position);
    position.lapsBehind = mode === "RACE" ? lapsBetween(leader!, position) : 0;
    if (mode !== "RACE" || position.lapDistPct >= 0 || position.isFinished) ahead = position;
  });
  // Backwards, since those of recorded positions are told from the leader's.
  for (const position of positions.toReversed()) position.gapToLeader = gapOf(leader!, position);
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
  placeInOrder(classmates, live.meta.mode, knowledge?.gapOf ?? gapByLeader);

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

/** The lap being driven: 1 on the first one. After the flag it stays the last one. */
export function lapOf(position: Position): number {
  return Math.max(1, position.lapsComplete + (position.isFinished ? 0 : 1));
}

function lapsBetween(ahead: Position, position: Position): number {
  return Math.max(0, Math.floor(ahead.raceDistance - position.raceDistance + 1e-6));
}

export function sessionBestLap(
  positions: readonly Position[],
  nameOf?: (carIdx: number) => string | undefined,
): Pick<PositionsMeta, "sessionBestLapTime" | "sessionBestLapCarIdx" | "sessionBestLapDriver"> {
  const none = Number.POSITIVE_INFINITY;
  let best: Position | undefined;
  for (const position of positions) {
    if ((position.bestLapTime ?? none) < (best?.bestLapTime ?? none)) best = position;
  }
  return {
    sessionBestLapTime: best?.bestLapTime,
    sessionBestLapCarIdx: best?.carIdx,
    sessionBestLapDriver: best && nameOf?.(best.carIdx),
  };
}

/** At the overall leader's pace between the two, which is near enough. */
function gapByLeader(ahead: Position, position: Position): number | undefined {
  if (ahead.gapToLeader === undefined || position.gapToLeader === undefined) return undefined;
  return Math.max(0, position.gapToLeader - ahead.gapToLeader);
}
