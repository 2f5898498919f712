// Places the motions of a card that stand in its style sheet.

import type { Moment } from "./showing";

/**
 * A card's motions stand in its style sheet as stopped animations for the classes "show" and "hide". Their delays begin with
 * "0ms - var(--shown)" and "0ms - var(--leaving)", so that these two place all of them.
 */
export function placeMotions(card: HTMLElement, moment: Moment<unknown> | null): void {
  card.classList.toggle("show", moment !== null);
  card.classList.toggle("hide", moment !== null && moment.leavingMs !== null);
  if (!moment) return;
  card.style.setProperty("--shown", `${moment.elapsedMs}ms`);
  card.style.setProperty("--leaving", `${moment.leavingMs ?? 0}ms`);
}
