// Who belongs to a battle from one moment to the next. A car joins or leaves only once it has been near, or away, for a while: a
// panel that changed with every corner could not be read.

import type { PositionEntry } from "../common/places";

const JOIN_STABLE_MS = 800;
export const EXIT_STABLE_MS = 2500;

interface BattleMembers {
  /** In running order. */
  selected: number[];
  /** By car: since when it has been near enough to join. */
  joinCandidates: Map<number, number>;
  /** By car: since when it has been too far away to stay. */
  leaveCandidates: Map<number, number>;
  /** By car that left: the reference's completed laps at that time. */
  departedLaps: Map<number, number>;
}

/** What there is to see around the car whose battle it is. */
export interface BattleSight {
  now: number;
  order: readonly PositionEntry[];
  reference: PositionEntry;
  referenceIndex: number;
  /** Completed by the reference. */
  lap: number;
  /** Who runs nose to tail at this moment, the reference included. */
  fighting: number[];
}

export function noMembers(): BattleMembers {
  return { selected: [], joinCandidates: new Map(), leaveCandidates: new Map(), departedLaps: new Map() };
}

export function letCarsLeave(
  members: BattleMembers,
  { now, reference, lap, fighting }: BattleSight,
  isOldEnough: boolean,
): void {
  const { leaveCandidates } = members;
  const isAway = (carIdx: number) => carIdx !== reference.carIdx && !fighting.includes(carIdx);
  keepOnly(leaveCandidates, (carIdx) => isAway(carIdx) && members.selected.includes(carIdx));
  for (const carIdx of members.selected.filter(isAway)) {
    const hasLeft = waitedMs(leaveCandidates, carIdx, now) >= EXIT_STABLE_MS && isOldEnough;
    if (!hasLeft) continue;
    leaveCandidates.delete(carIdx);
    members.selected = members.selected.filter((other) => other !== carIdx);
    members.departedLaps.set(carIdx, lap);
  }
}

/** No more on a side than the operator wants. */
export function letCarsJoin(
  members: BattleMembers,
  { now, order, reference, referenceIndex, fighting }: BattleSight,
  mostOnASide: number,
): void {
  const { selected, joinCandidates } = members;
  const isWaiting = (carIdx: number) => fighting.includes(carIdx) && !selected.includes(carIdx);
  keepOnly(joinCandidates, isWaiting);
  const places = new Map(order.map(({ carIdx }, place) => [carIdx, place]));
  const isAhead = (carIdx: number) => places.get(carIdx)! < referenceIndex;
  for (const carIdx of fighting.filter(isWaiting)) {
    const onItsSide = selected.filter(
      (other) => other !== reference.carIdx && isAhead(other) === isAhead(carIdx),
    );
    if (onItsSide.length >= mostOnASide) continue;
    if (waitedMs(joinCandidates, carIdx, now) < JOIN_STABLE_MS) continue;
    joinCandidates.delete(carIdx);
    selected.push(carIdx);
  }
  selected.sort((one, other) => places.get(one)! - places.get(other)!);
}

/** Time in which the battle could not be seen does not count. */
export function delayCandidates({ joinCandidates, leaveCandidates }: BattleMembers, byMs: number): void {
  for (const candidates of [joinCandidates, leaveCandidates]) {
    for (const [carIdx, since] of candidates) candidates.set(carIdx, since + byMs);
  }
}

function waitedMs(candidates: Map<number, number>, carIdx: number, now: number): number {
  const since = candidates.get(carIdx) ?? now;
  candidates.set(carIdx, since);
  return now - since;
}

function keepOnly(candidates: Map<number, number>, isCandidate: (carIdx: number) => boolean): void {
  for (const carIdx of candidates.keys()) if (!isCandidate(carIdx)) candidates.delete(carIdx);
}
