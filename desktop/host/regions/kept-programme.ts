// What the programme has shown so far, and where its sessions stand: for a host that is started again, or comes back from another event.

import type { PastTurn, Regions, SessionSince, SessionStage } from "./regions";

type Part = [part: object, place: string | number];

export function partsToKeep({ session, closed, turns, showings }: Regions): Part[] {
  const sessions = Object.entries({ session, closed });
  // Not every class has had its table yet, and another host knows nothing of the one on air.
  const isUnfinished = ({ item, sessionNum }: PastTurn) =>
    showings.some(
      ({ turn, next = [] }) => next.length > 0 && turn?.item === item && turn.sessionNum === sessionNum,
    );
  return [
    ...turns.filter((turn) => !isUnfinished(turn)).map((turn): Part => [turn, turn.item]),
    ...sessions.flatMap(([place, one]): Part[] => (one ? [[one, place]] : [])),
  ];
}

export function takeUpParts(regions: Regions, parts: readonly Part[], nowMs: number): Regions {
  const sessionAt = (where: keyof Regions): SessionSince | undefined => {
    const [part] = parts.find(([, place]) => place === where) ?? [];
    return part && { ...(part as SessionStage), sinceMs: nowMs };
  };
  const turns = parts.flatMap(([part]) => ("item" in part ? (part as PastTurn) : []));
  const isRaceAwaited = parts.length > 0;
  return { ...regions, session: sessionAt("session"), closed: sessionAt("closed"), turns, isRaceAwaited };
}
