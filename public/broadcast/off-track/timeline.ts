// How the off-track notice moves, for any moment of its film: it opens from a slanted slit, holds, turns white and fades.
// Lengths are those of the card as it was designed, and scale with the card's width.

import { clamp, mix, smoothstep as smooth } from "../../js/scene/numbers";

export { clamp };

/** The picture that the film was designed in. */
export const WIDTH = 586;
export const HEIGHT = 128;
export const CARD = Object.freeze({ x: 51, y: 27, width: 484, height: 56 });

/** Seconds. */
export const DURATION = 6.997313;
export const FPS = 60;
export const FRAME_COUNT = Math.floor(DURATION * FPS);
export const CUES = Object.freeze({
  opening: 0.65,
  text: 0.8,
  standing: 1.5,
  turnedWhite: 5.2,
  fading: 6.07,
});

export interface TimelineState {
  time: number;
  /** Where the card is cut, from its left edge. */
  topLeft: number;
  topRight: number;
  bottomLeft: number;
  bottomRight: number;
  opacity: number;
  isVisible: boolean;
  /** How far the stripes and the text have come. */
  stripes: number;
  text: number;
  /** Light that rides on the opening edges. */
  glint: number;
  /** 0 in the colour of the alert, 1 in white. */
  white: number;
}

/** Seconds, the two upper corners and the opacity. The lower corners stand one card's height further left. */
const OPENING: readonly (readonly [number, number, number, number])[] = [
  [0.545333, 284, 284, 0],
  [0.578667, 276, 294, 0.045],
  [0.612, 253, 317, 0.1],
  [0.645333, 224, 356, 0.18],
  [0.678667, 187, 401, 0.27],
  [0.712, 150, 447, 0.37],
  [0.745333, 114, 484, 0.46],
  [0.778667, 86, 510, 0.55],
  [0.812, 61, 516, 0.67],
  [0.845333, 44, 517, 0.8],
  [0.878667, 31, 531, 0.91],
  [0.912, 23, 539, 0.98],
  [0.945333, 16, 540, 1],
  [0.978667, 10, 540, 1],
  [1.012, 5, 540, 1],
  [1.045333, 2, 540, 1],
  [1.078667, 0, 540, 1],
];

export function stateAt(seconds: number, state = {} as TimelineState): TimelineState {
  const time = Number.isFinite(seconds) ? clamp(seconds, 0, DURATION) : 0;
  const [topLeft, topRight, opening] = openedAt(time);
  const opacity = opening * (1 - smooth(5.978667, 6.145333, time));
  return Object.assign(state, {
    time,
    topLeft,
    topRight,
    bottomLeft: topLeft - CARD.height,
    bottomRight: topRight - CARD.height,
    opacity,
    isVisible: opacity > 0.00001,
    stripes: smooth(0.712, 0.945333, time),
    text: smooth(0.812, 1.045333, time),
    glint: smooth(0.578667, 0.745333, time) * (1 - smooth(0.812, 0.978667, time)),
    white: smooth(5, 5.016667, time),
  });
}

function openedAt(time: number): [number, number, number] {
  const next = OPENING.findIndex(([at]) => time < at);
  const [from, ...start] = OPENING.at(next === -1 ? -1 : Math.max(0, next - 1))!;
  const [to, ...end] = OPENING.at(next)!;
  const share = to > from ? clamp((time - from) / (to - from)) : 0;
  return start.map((value, at) => mix(value, end[at]!, share)) as [number, number, number];
}
