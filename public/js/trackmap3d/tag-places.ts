// When a tag comes and goes, and where it is meanwhile. The flat map's labels fade from place to place. Here the whole picture
// moves, so tags would never stand still for long enough: they glide, and stay until everybody has read them.

import { clamp } from "../scene/numbers";
import {
  FADE_MS,
  findPlace,
  hasMuchNearerPlace,
  isGoodPlace,
  isInside,
  type LabelledDot,
  labelsTouch,
  MOVES_EVERY,
  misleads,
  type Picture,
  SPACE,
  staysHidden,
} from "../trackmap/label-places";

export interface TagSpot extends LabelledDot {
  /** Its car is on its way out of the picture, or has gone. */
  isOut: boolean;
  /** Seconds. */
  shownFor: number;
  stoodFor: number;
  /** From the car to the tag's upper left corner, as it is drawn. */
  offset: { x: number; y: number };
}

/** Seconds. Nobody reads a name faster. */
export const READ_IN = 1.2;
/** Seconds from one move to the next, if there is a choice. */
const STANDS_FOR = 1.5;
/** How fast it glides, in shares of a second. */
const GLIDING = 9;

export interface Turn {
  elapsedS: number;
  /** Counts the pictures. */
  turn: number;
  /** So many at the beginning of the list have a tag for certain. */
  important: number;
}

/** Takes them in order of their importance. */
export function arrangeTags(spots: readonly TagSpot[], picture: Picture, turn: Turn): void {
  const settled: TagSpot[] = [];
  const looks = turn.turn % MOVES_EVERY === 0;
  for (const [rank, spot] of spots.entries()) {
    const isImportant = rank < turn.important;
    if (spot.place >= 0) {
      spot.shownFor += turn.elapsedS;
      spot.stoodFor += turn.elapsedS;
      if (looks) keepClear(spot, spots, settled, picture, isImportant);
      fade(spot, turn.elapsedS);
    }
    if (spot.place < 0 && !spot.isOut && (looks || isImportant)) {
      come(spot, spots, settled, picture, isImportant);
    }
    if (spot.place >= 0 && !spot.isLeaving) settled.push(spot);
    glide(spot, turn.elapsedS);
  }
}

/** Moves to where there is room, and leaves if there is none and everybody has read it. */
function keepClear(
  spot: TagSpot,
  spots: readonly TagSpot[],
  settled: readonly TagSpot[],
  picture: Picture,
  isImportant: boolean,
): void {
  const isRead = spot.shownFor >= READ_IN;
  if (spot.isOut) {
    spot.isLeaving ||= isRead;
    return;
  }
  const isPushed =
    !isInside(spot, spot.place, "now", picture) ||
    settled.some((other) => labelsTouch(spot, spot.place, other, "now", SPACE.stay));
  const isMisplaced =
    isPushed ||
    misleads(spot, spot.place, "now", picture) ||
    spots.some((other) => staysHidden(spot, other, isImportant));
  if (isMisplaced && (isPushed || spot.stoodFor >= STANDS_FOR)) {
    const place = isImportant
      ? insist(spot, spots, settled, picture)
      : findPlace(spot, spots, spots, picture);
    if (place >= 0) moveTo(spot, place);
    else if (isRead && !isImportant) spot.isLeaving = true;
  } else if (spot.stoodFor >= STANDS_FOR && spot.place > 0) {
    const isFree = isGoodPlace(spot, 0, spots, spots, picture, SPACE.goBack);
    if (isFree) moveTo(spot, 0);
    else if (hasMuchNearerPlace(spot, spots, picture)) moveTo(spot, findPlace(spot, spots, spots, picture));
  }
}

function moveTo(spot: TagSpot, place: number): void {
  if (place < 0 || place === spot.place) return;
  spot.place = place;
  spot.stoodFor = 0;
}

function fade(spot: TagSpot, elapsedS: number): void {
  const step = (1000 * elapsedS) / FADE_MS;
  spot.opacity = clamp(spot.opacity + (spot.isLeaving ? -step : step));
  if (spot.isLeaving && spot.opacity === 0) spot.place = -1;
}

function come(
  spot: TagSpot,
  spots: readonly TagSpot[],
  settled: readonly TagSpot[],
  picture: Picture,
  isImportant: boolean,
): void {
  const place = isImportant ? insist(spot, spots, settled, picture) : findPlace(spot, spots, spots, picture);
  if (place < 0) return;
  Object.assign(spot, { place, isLeaving: false, opacity: 0, shownFor: 0, stoodFor: 0 });
  Object.assign(spot.offset, spot.shape.places[place]);
}

/** Others make room for an important tag, and if need be it lies over their cars. */
function insist(
  spot: TagSpot,
  spots: readonly TagSpot[],
  settled: readonly TagSpot[],
  picture: Picture,
): number {
  const { width, height } = picture;
  const places = [
    findPlace(spot, spots, spots, picture),
    findPlace(spot, settled, [], picture),
    findPlace(spot, settled, [], { width, height }),
    findPlace(spot, settled, [], { width, height }, ["now"]),
  ];
  return places.find((place) => place >= 0) ?? -1;
}

function glide({ offset, shape, place }: TagSpot, elapsedS: number): void {
  const goal = shape.places[place];
  if (!goal) return;
  const share = 1 - Math.exp(-elapsedS * GLIDING);
  offset.x += (goal.x - offset.x) * share;
  offset.y += (goal.y - offset.y) * share;
}
