// Leaves out the labels that nobody could read: those over or under more important ones, and under their cars.

import { clamp } from "../scene/numbers";

export interface Size {
  width: number;
  height: number;
}

interface Box extends Size {
  left: number;
  top: number;
}

export interface PlacedLabel extends Box {
  /** Its car as it is drawn, over less important labels. */
  dot: Box;
  isShown: boolean;
  /** For how long nothing has covered it. */
  freeMs: number;
  /** From 0 to 1. */
  opacity: number;
}

const FADE_MS = 140;
/**
 * Of a label's height: one that comes back needs so much room around it. With less, numbers would come up on each straight, and be
 * gone in the next corner before anybody could read them.
 */
const COMES_BACK_SPACE = 1;
/** Where the field drives past a car that stands, its label would flash in each gap. */
const COMES_BACK_AFTER_MS = 500;
/** Of a label's height: as much lies around its text, where a car may cover it. */
const AROUND_TEXT = 0.3;

/** Takes the labels in order of their importance. */
export function leaveOutCovered(labels: readonly PlacedLabel[], elapsedMs: number): void {
  const above: Box[] = [];
  const dots: Box[] = [];
  for (const label of labels) {
    const space = label.isShown ? 0 : COMES_BACK_SPACE * label.height;
    const dotSpace = space - AROUND_TEXT * label.height;
    const isFree =
      !above.some((other) => areCloser(label, other, space)) &&
      !dots.some((dot) => areCloser(label, dot, dotSpace));
    label.freeMs = isFree ? label.freeMs + elapsedMs : 0;
    label.isShown = isFree && (label.isShown || label.freeMs >= COMES_BACK_AFTER_MS);
    dots.push(label.dot);
    if (label.isShown) above.push(label);
    label.opacity = clamp(label.opacity + (label.isShown ? 1 : -1) * (elapsedMs / FADE_MS));
  }
}

function areCloser(one: Box, other: Box, space: number): boolean {
  return (
    one.left < other.left + other.width + space &&
    other.left < one.left + one.width + space &&
    one.top < other.top + other.height + space &&
    other.top < one.top + one.height + space
  );
}
