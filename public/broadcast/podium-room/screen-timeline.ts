// What the television in the red room shows when. The ceremony's clock needs to know how long that takes, long before anybody
// draws it.

import { smoothstep } from "../../js/scene/numbers";

/** Seconds from the first bubble to the last name, and a look at them. */
export const DURATION = 185_209 / 30_000;

/** In pixels. */
export const PICTURE = { width: 1536, height: 736 };
/** Heights are those of the design, which is 864 high. */
export const SCALE = PICTURE.height / 864;

/** Capitals stand above the middle of their typeface, by this share of its size. */
export const CAPITALS_RISE = 0.08;

/** When the winner's name begins to come, and how much later each of the others. */
export const NAMES_COME = { from: 3.86, next: 0.065 };

export interface ScreenState {
  /** The title's middle, in the design. */
  titleY: number;
  titleSize: number;
  titleAlpha: number;
  celebrate: number;
  history: number;
  names: number;
}

export function screenState(time: number): ScreenState {
  const appears = (at: number, seconds: number) => smoothstep(at, at + seconds, time);
  const risen = appears(0.86, 0.4);
  return {
    titleY: 430 - 318 * risen,
    titleSize: 76 - 21 * risen,
    titleAlpha: appears(0, 0.23),
    celebrate: appears(1.08, 0.28) * (1 - appears(1.89, 0.34)),
    history: appears(2.24, 0.29) * (1 - appears(3.16, 0.4)),
    names: appears(NAMES_COME.from, 0.42),
  };
}
