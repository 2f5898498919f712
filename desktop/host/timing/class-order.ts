// The race of one class, for regions that show the player's class only: its order, leader, laps and flag. It is made from the record of
// the whole field, so that recorded moments can be limited afterwards too.

import type { LivePositionsRecord, Position, PositionsMeta } from "../../../contract/positions";
import { SESSION_FLAG_BITS, SESSION_STATES } from "../../../contract/telemetry";
import { withOverallBests } from "../../../public/js/laptiming/bests";
import { type GapOf, lapOf, placeInOrder, sessionBestLap } from "./places";

/** What the record of the whole field doesn't say. Without it, a class has neither gaps nor a number of laps. */
export interface ClassRaces {
  /** By car index. */
  gaps: Record<number, ClassGaps>;
  /** By class. */
  races: Record<number, ClassRace>;
}

/** Behind the first of the class, and behind the next one. */
export type ClassGaps = Pick<Position, "gapToLeader" | "interval">;

export interface ClassRace {
  /** That its winner will have driven; 0 for a race that the clock ends. */
  laps: number;
  isLastLap: boolean;
  bestLapDriver: string | undefined;
}

export const NO_CLASS_RACES: ClassRaces = { gaps: {}, races: {} };

export function limitToClass(
  live: LivePositionsRecord,
  carClassId: number,
  own = NO_CLASS_RACES,
): LivePositionsRecord {
  const classmates = classmatesOf(live, carClassId);
  if (classmates.length === live.positions.length) return live;
  if (classmates.length === 0) return { ...live, positions: [] };
  placeInOrder(classmates, live.meta.mode, (ahead, { carIdx }) =>
    ahead === classmates[0] ? own.gaps[carIdx]?.gapToLeader : own.gaps[carIdx]?.interval,
  );

  const limited: LivePositionsRecord = {
    ...live,
    positions: classmates,
    meta: metaOfClass(live.meta, classmates, own.races[carClassId]),
  };
  if (live.sectorData) {
    const { cars } = live.sectorData;
    limited.sectorData = withOverallBests(
      Object.fromEntries(classmates.flatMap(({ carIdx }) => (cars[carIdx] ? [[carIdx, cars[carIdx]]] : []))),
    );
  }
  return limited;
}

/** The gaps within each class. */
export function gapsInClasses(live: LivePositionsRecord, gapOf: GapOf): ClassRaces["gaps"] {
  const gaps: ClassRaces["gaps"] = {};
  for (const carClassId of classesIn(live)) {
    const classmates = classmatesOf(live, carClassId);
    placeInOrder(classmates, live.meta.mode, gapOf);
    for (const { carIdx, gapToLeader, interval } of classmates) gaps[carIdx] = { gapToLeader, interval };
  }
  return gaps;
}

export function classesIn({ positions }: LivePositionsRecord): Set<number> {
  return new Set(positions.map(({ carClassId }) => carClassId));
}

function classmatesOf({ positions }: LivePositionsRecord, carClassId: number): Position[] {
  return positions
    .filter((position) => position.carClassId === carClassId)
    .map((position) => ({ ...position }));
}

function metaOfClass(
  meta: PositionsMeta,
  classmates: Position[],
  race: ClassRace | undefined,
): PositionsMeta {
  const leaderLap = lapOf(classmates[0]!);
  const limited = { ...meta, leaderLap, ...sessionBestLap(classmates, () => race?.bestLapDriver) };
  if (meta.mode !== "RACE") return limited;
  const isWon =
    meta.isCheckered && (isWinnerHome(classmates) || (meta.raceOver && !isStillRacing(meta, classmates)));
  const isLastLap = !isWon && (race?.isLastLap ?? false);
  const flags = (isWon ? SESSION_FLAG_BITS.checkered : 0) | (isLastLap ? SESSION_FLAG_BITS.white : 0);
  const laps = meta.sessionLapsTotal && (race?.laps || meta.sessionLapsTotal);
  return {
    ...limited,
    isCheckered: isWon,
    sessionFlags: (meta.sessionFlags & ~FINISH_FLAGS) | flags,
    sessionLapsTotal: laps,
    sessionLapsRemainEx: laps ? laps - leaderLap + 1 : meta.sessionLapsRemainEx,
  };
}

const FINISH_FLAGS = SESSION_FLAG_BITS.white | SESSION_FLAG_BITS.checkered;

/** A saved replay may end before anybody of a class is home. */
function isStillRacing({ sessionState }: PositionsMeta, classmates: readonly Position[]): boolean {
  const isOver = sessionState >= SESSION_STATES.cooldown;
  return !isOver && classmates.some(({ isOut, isFinished, isInPit }) => !isOut && !isFinished && !isInPit);
}

/** Whoever is a lap ahead of his class and retires on the last one keeps his place, and never comes home. */
function isWinnerHome(classmates: readonly Position[]): boolean {
  return classmates.find(({ isOut, isDisqualified }) => !isOut && !isDisqualified)?.isFinished ?? true;
}
