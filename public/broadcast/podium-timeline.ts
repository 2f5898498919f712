// How the cards of the ceremony enter and leave, at any moment of their own time.

import { clamp, mix, smoothstep } from "../js/scene/numbers";

/** The cards' whole film at 60 pictures a second. */
export const FRAME_COUNT = 1071;
export const LAST_FRAME = (FRAME_COUNT - 1) / 60;
export const DURATION = 17.855979;

export interface TagRevealState {
  opening: number;
  opacity: number;
  /** Texts, places and flags. */
  ink: number;
  tint: number;
  dots: number;
  visible: boolean;
}

const PODIUM_CUE = 0.1;
/** All of them are open and still. */
const PODIUM_SETTLED = 0.72;
export const ANTHEM_CUE = 11.533333;
const PODIUM_EXIT = { from: 7.6, to: 7.8 };
/** Seconds in which a film takes its cards off. */
export const EXIT = 0.3;

/** The cards' own time in a film that shows them for a while, by how long it has done so and how long it still will. */
export function podiumCardsAt(since: number, left: number): number {
  if (since < PODIUM_SETTLED) return since;
  return left < EXIT ? mix(PODIUM_EXIT.to, PODIUM_EXIT.from, left / EXIT) : 1;
}

export function stateAt(time: number, anthem = false): TagRevealState {
  const since = time - (anthem ? ANTHEM_CUE : PODIUM_CUE);
  const leaves = anthem ? 0 : share(time, PODIUM_EXIT.from, PODIUM_EXIT.to);
  const opacity = share(since, 0, 0.2) * (1 - leaves);
  return {
    opening: 1 - (1 - share(since, 0, 0.52)) ** 2,
    opacity,
    ink: smoothstep(0.1, 0.38, since),
    tint: 0.34 * Math.sin(Math.PI * share(since, 0, 0.5)),
    dots: 0.65 * Math.sin(Math.PI * share(since, 0, 0.48)),
    visible: opacity > 0,
  };
}

/** A slit at 45 degrees that opens into the whole card. */
export function revealPolygon(width: number, height: number, opening: number): string {
  const closed = 1 - opening;
  const slant = height * closed;
  const left = ((width + height) / 2) * closed;
  const right = width - ((width - height) / 2) * closed;
  const corners = [
    [left, 0],
    [right, 0],
    [right - slant, height],
    [left - slant, height],
  ];
  return `polygon(${corners.map(([x, y]) => `${x}px ${y}px`).join(", ")})`;
}

function share(value: number, from: number, to: number): number {
  return clamp((value - from) / (to - from));
}
