// How lap cards move: they enter, slide when their place changes, and fade when their lap is over. All moments are milliseconds of
// presentation time, which stands still and jumps with a replay.

// As long as in the style sheet.
export const LAP_TIMING_ENTRY_MS = 480;
export const LAP_TIMING_EXIT_MS = 160;
export const LAP_TIMING_FLIP_MS = 400;
/** How long a value takes to drop into its place, or out of it. */
export const VALUE_DROP_MS = 380;

// Pixels.
export const LAP_TIMING_CARD_WIDTH = 376;
export const LAP_TIMING_CARD_GAP = 13;
/** From one card to the next. */
export const STEP_PX = LAP_TIMING_CARD_WIDTH + LAP_TIMING_CARD_GAP;

export const LAP_TIMING_MAX_CARDS = 3;

/** A slide to another place. */
export interface CardFlip {
  fromPx: number;
  toPx: number;
  startedAt: number;
}

export interface CardVisual {
  entryStartedAt: number;
  flip: CardFlip | null;
  /** From the left edge of the row. Null until the card has been placed. */
  leftPx: number | null;
}

/** The part of a row that says where its cards are. */
interface ShownCards {
  activeCards: readonly number[];
  departingCards: ReadonlyMap<number, { startedAt: number }>;
  visuals: ReadonlyMap<number, CardVisual>;
}

/** One card as it is to be drawn at one moment. */
export interface CardPlace {
  carIdx: number;
  leftPx: number;
  entryMs: number;
  /** Null unless the card is leaving. */
  leavingMs: number | null;
}

/** From left to right; what leaves comes last. */
export function cardPlaces({ activeCards, departingCards, visuals }: ShownCards, now: number): CardPlace[] {
  return [...activeCards, ...departingCards.keys()].map((carIdx) => {
    const visual = visuals.get(carIdx);
    const departure = departingCards.get(carIdx);
    const restingPx = visual?.leftPx ?? 0;
    return {
      carIdx,
      leftPx: visual?.flip ? flipPlace(visual.flip, now) : restingPx,
      entryMs: passed(visual?.entryStartedAt ?? 0, LAP_TIMING_ENTRY_MS, now),
      leavingMs: departure ? passed(departure.startedAt, LAP_TIMING_EXIT_MS, now) : null,
    };
  });
}

/** Between two places, with a soft start and a soft landing. */
export function lapTimingFlipPosition(
  fromPx: number,
  toPx: number,
  elapsedMs: number,
  durationMs = LAP_TIMING_FLIP_MS,
): number {
  const time = Math.min(1, Math.max(0, elapsedMs / durationMs));
  return fromPx + (toPx - fromPx) * time * time * (3 - 2 * time);
}

function flipPlace({ fromPx, toPx, startedAt }: CardFlip, now: number): number {
  return lapTimingFlipPosition(fromPx, toPx, now - startedAt);
}

function passed(startedAt: number, durationMs: number, now: number): number {
  return Math.min(durationMs, Math.max(0, now - startedAt));
}
