// One car's way through the pit lane, for whoever shows its times.

/** Session seconds, NaN for as long as it has not happened. What changes between two frames happened halfway. */
export interface PitVisit {
  readonly carIdx: number;
  readonly enteredAt: number;
  /** In its own stall, where it may roll a little between two halts. */
  stoodFrom: number;
  stoodUntil: number;
  leftStallAt: number;
  leftAt: number;
  /** It vanished in the lane: retired, or in its garage. */
  vanishedAt: number;
}

export function beginVisit(carIdx: number, enteredAt: number): PitVisit {
  return {
    carIdx,
    enteredAt,
    stoodFrom: Number.NaN,
    stoodUntil: Number.NaN,
    leftStallAt: Number.NaN,
    leftAt: Number.NaN,
    vanishedAt: Number.NaN,
  };
}

export type PitPlace = "away" | "road" | "lane" | "stall" | "halt";

export function followVisit(visit: PitVisit, place: PitPlace, at: number): void {
  const { stoodFrom, leftStallAt, leftAt, vanishedAt } = visit;
  if (leftAt > 0 || vanishedAt > 0) return;
  if (place === "away") visit.vanishedAt = at;
  if (place === "road") visit.leftAt = at;
  if (place === "halt") {
    if (Number.isNaN(stoodFrom)) visit.stoodFrom = at;
    visit.stoodUntil = at;
    visit.leftStallAt = Number.NaN;
  } else if (place !== "stall" && stoodFrom > 0 && Number.isNaN(leftStallAt)) {
    visit.leftStallAt = at;
  }
}
