// How the cards of the ceremony enter and leave, at any moment of their own time.

import { clamp, smoothstep } from "../js/scene/numbers";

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
const ANTHEM_CUE = 11.533333;

export function stateAt(time: number, anthem = false): TagRevealState {
  const since = time - (anthem ? ANTHEM_CUE : PODIUM_CUE);
  const leaves = anthem ? 0 : share(time, 7.6, 7.8);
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
