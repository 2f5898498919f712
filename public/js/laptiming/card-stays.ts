// How laps share the few places of the row. Nearly every lap's result is worth a card, and more of them end at about the same time than
// there are places. So it is settled beforehand who will be there: whoever gets a card can keep it until his result has been read.

export interface Stay {
  carIdx: number;
  hasCard: boolean;
  /** Seconds from now. Before that, the card may come but doesn't have to. */
  fromS: number;
  /** Seconds from now. Viewers have read the result by then. */
  untilS: number;
}

/** Who finds a place, where those who stand first in the list choose first. */
export function shareRow<Wanted extends Stay>(wanted: readonly Wanted[], places: number): Wanted[] {
  const stays: Wanted[] = [];
  for (const stay of wanted) if (isRoomFor(stay, stays, places)) stays.push(stay);
  return stays;
}

/** The cars that can come now, and take nobody's place later on. */
export function whoComesNow(stays: readonly Stay[], places: number): number[] {
  let agreed = stays;
  const coming = stays.filter((stay) => {
    const others = agreed.filter(({ carIdx }) => carIdx !== stay.carIdx);
    const fromNow = { ...stay, fromS: 0 };
    if (stay.hasCard || !isRoomFor(fromNow, others, places)) return false;
    agreed = [...others, fromNow];
    return true;
  });
  return coming.map(({ carIdx }) => carIdx);
}

function isRoomFor({ fromS, untilS }: Stay, others: readonly Stay[], places: number): boolean {
  const isFreeAt = (at: number) =>
    others.filter((other) => other.fromS <= at && at < other.untilS).length < places;
  // It can only get narrower where somebody else comes.
  const arrivals = others.map((other) => other.fromS).filter((at) => at > fromS && at < untilS);
  return [fromS, ...arrivals].every(isFreeAt);
}
