// Where each card stands at any moment: it enters, slides when its place changes, and fades when its lap is over. All
// moments are milliseconds of presentation time, which stands still and jumps with a replay.

import {
  type CardOwners,
  type CardWishes,
  LAP_TIMING_EXIT_MS,
  leaveRow,
  selectDrivers,
} from "./card-selection";
import { type CardSession, settleLaps } from "./card-session";

export const LAP_TIMING_ENTRY_MS = 480;
export const LAP_TIMING_FLIP_MS = 400;
/** How long a value takes to drop into its place, or out of it. */
export const VALUE_DROP_MS = 380;
export const LAP_TIMING_CARD_WIDTH = 376;
export const LAP_TIMING_CARD_GAP = 13;
export const LAP_TIMING_MAX_CARDS = 3;

const STEP_PX = LAP_TIMING_CARD_WIDTH + LAP_TIMING_CARD_GAP;
const ROW_SIDES = { left: 0, center: 0.5, right: 1 } as const;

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

export interface CardRow extends CardOwners {
  visuals: Map<number, CardVisual>;
  /** The next cards do not come in, but have been there: a replay has jumped to this moment, or stands still. */
  isJump: boolean;
}

/** One card as it is to be drawn at one moment. */
export interface CardPlace {
  carIdx: number;
  leftPx: number;
  entryMs: number;
  /** Null unless the card is leaving. */
  leavingMs: number | null;
}

export function createCardRow(isJump = false): CardRow {
  return { autoCardOwners: [], activeCards: [], departingCards: new Map(), visuals: new Map(), isJump };
}

/** Decides with a new frame who has a card, and where. */
export function updateCards(row: CardRow, session: CardSession, wishes: CardWishes, now: number): void {
  advanceCards(row, session, now);
  const selected = selectDrivers(row, session, wishes, now);
  for (const carIdx of row.activeCards) {
    if (!selected.includes(carIdx)) leaveRow(row, session, carIdx, "not-chosen", now);
  }
  if (row.isJump) cutDepartures(row, session, now);
  const firstPx = ROW_SIDES[wishes.alignX] * (LAP_TIMING_MAX_CARDS - selected.length) * STEP_PX;
  selected.forEach((carIdx, index) => {
    row.departingCards.delete(carIdx);
    placeCard(row, carIdx, firstPx + index * STEP_PX, now);
  });
  row.activeCards = selected;
  row.isJump = false;
}

/** Brings laps and cards up to a moment between two frames. */
export function advanceCards(row: CardRow, session: CardSession, now: number): void {
  settleLaps(session, now);
  endDepartures(row, session, now);
}

/** Whoever would begin to leave now is gone. */
function cutDepartures(row: CardRow, session: CardSession, now: number): void {
  for (const departure of row.departingCards.values()) {
    if (departure.startedAt === now) departure.until = now;
  }
  endDepartures(row, session, now);
}

function endDepartures(row: CardRow, session: CardSession, now: number): void {
  for (const [carIdx, { until, slot }] of row.departingCards) {
    if (now < until) continue;
    row.departingCards.delete(carIdx);
    row.visuals.delete(carIdx);
    const state = session.laps.carState.get(carIdx);
    // Cards that only made way for a preview come back to their own slots.
    if (state?._fixedSlot === slot && !row.autoCardOwners.includes(carIdx)) state._fixedSlot = null;
  }
}

/** From left to right; what leaves comes last. */
export function cardPlaces({ activeCards, departingCards, visuals }: CardRow, now: number): CardPlace[] {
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

/** The next picture will differ from this one, and not only in a clock. */
export function isMoving(
  { activeCards, departingCards, visuals }: CardRow,
  session: CardSession,
  now: number,
): boolean {
  const hasJustBegun = (since = 0, durationMs: number) => now - since < durationMs;
  return (
    departingCards.size > 0 ||
    activeCards.some((carIdx) => {
      const visual = visuals.get(carIdx);
      return (
        hasJustBegun(visual?.entryStartedAt, LAP_TIMING_ENTRY_MS) ||
        hasJustBegun(visual?.flip?.startedAt, LAP_TIMING_FLIP_MS) ||
        hasJustBegun(session.laps.carState.get(carIdx)?.phaseTs, VALUE_DROP_MS)
      );
    })
  );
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

function placeCard({ visuals, isJump }: CardRow, carIdx: number, targetPx: number, now: number): void {
  const entryStartedAt = isJump ? now - LAP_TIMING_ENTRY_MS : now;
  const visual = visuals.get(carIdx) ?? { entryStartedAt, flip: null, leftPx: targetPx };
  visuals.set(carIdx, visual);
  if (visual.flip && now >= visual.flip.startedAt + LAP_TIMING_FLIP_MS) visual.flip = null;
  if (visual.flip) return;
  if (!isJump && visual.leftPx !== null && visual.leftPx !== targetPx) {
    visual.flip = { fromPx: visual.leftPx, toPx: targetPx, startedAt: now };
  }
  visual.leftPx = targetPx;
}

function flipPlace({ fromPx, toPx, startedAt }: CardFlip, now: number): number {
  return lapTimingFlipPosition(fromPx, toPx, now - startedAt);
}

function passed(startedAt: number, durationMs: number, now: number): number {
  return Math.min(durationMs, Math.max(0, now - startedAt));
}
