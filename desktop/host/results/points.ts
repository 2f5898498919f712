// What a place is worth. Seasons remember places, not points: a league with another system changes this table, and its whole
// season counts anew.

const POINTS: readonly number[] = Object.freeze([25, 18, 15, 12, 10, 8, 6, 4, 2, 1]);

/** A series runs for a number of weeks, and only a driver's best ones count. In a league, all rounds do. */
export const BEST_WEEKS = Object.freeze({ counted: 8, of: 12 });

/** By the place within the class, from 1. */
export function pointsFor(place: number): number {
  return POINTS[place - 1] ?? 0;
}
