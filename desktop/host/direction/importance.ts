// Which moments of a race matter more than others, for a reel that has no room for all of them.

import type { KeyMoment } from "../events/key-moment";

/** Below 0 if the first one matters more. */
export type Comparison = (one: KeyMoment, other: KeyMoment) => number;

export function importanceAmong(moments: readonly KeyMoment[]): Comparison {
  const ranks = new Map<KeyMoment, readonly number[]>();
  const passedAt = new Map<number, number>();
  const causes = new Set(
    moments.filter(({ type }) => type === "YELLOW").map((moment) => causeOf(moment, moments)),
  );
  for (const moment of moments.toReversed()) {
    const [car, passed] = moment.cars;
    const heldS = (passedAt.get(car?.carIdx ?? -1) ?? Number.POSITIVE_INFINITY) - moment.sessionTime;
    // Without it, nobody understands why the field was together again.
    ranks.set(moment, causes.has(moment) ? TURNING_POINT : importanceOf(moment, heldS));
    if (moment.type === "OVERTAKE" && passed) passedAt.set(passed.carIdx, moment.sessionTime);
  }
  return (one, other) => {
    const its = ranks.get(one)!;
    const others = ranks.get(other)!;
    const at = its.findIndex((rank, i) => rank !== others[i]);
    return at < 0 ? one.sessionTime - other.sessionTime : its[at]! - others[at]!;
  };
}

/** The lower, the more important. */
const RANK = Object.freeze({ startOrFinish: 0, lead: 1, accident: 2, caution: 3, place: 4, offTrack: 5 });

/** As a lead that was kept to the flag. */
const TURNING_POINT: readonly number[] = [RANK.lead, Number.NEGATIVE_INFINITY];

/** Its rank, and what decides among those of the same one. A place that was soon lost again is worth less than one that was kept. */
function importanceOf({ type, cars: [car], incident }: KeyMoment, heldS: number): readonly number[] {
  const place = car?.place ?? Number.POSITIVE_INFINITY;
  switch (type) {
    case "START":
    case "FINISH":
      return [RANK.startOrFinish];
    case "OVERTAKE": {
      if (place === 1) return [RANK.lead, -heldS];
      // Whoever takes the lead of a slower class is as good as second.
      const isInFastestClass = car?.placeInClass === place;
      return [RANK.place, isInFastestClass ? place : (car?.placeInClass ?? place) + 1, -heldS];
    }
    case "INCIDENT":
      return [incident === "offTrack" ? RANK.offTrack : RANK.accident, place];
    case "RESTART":
    case "YELLOW":
      return [RANK.caution];
  }
}

/** The caution is told by what caused it. */
const CAUSE_S = 20;
const ONE_ACCIDENT_S = 8;

/** The accident that brought this caution. Whoever ran into it came last. */
export function causeOf(
  yellow: Pick<KeyMoment, "sessionTime">,
  moments: readonly KeyMoment[],
): KeyMoment | undefined {
  const before = moments.filter(({ type, sessionTime }) => {
    const beforeS = yellow.sessionTime - sessionTime;
    return type === "INCIDENT" && beforeS >= 0 && beforeS <= CAUSE_S;
  });
  const accidents = before.filter(({ incident }) => incident !== "offTrack");
  const last = accidents.at(-1) ?? before.at(-1);
  return accidents.find(({ sessionTime }) => last!.sessionTime - sessionTime <= ONE_ACCIDENT_S) ?? last;
}
