// Some teams have the colour of skin, and whoever wears it looks naked.

import { Color, SRGBColorSpace } from "three";
import { clamp } from "../../js/scene/numbers";
import type { PodiumDriver } from "../podium-sequence/ceremony";

/** Of whoever has no head of his own. */
export const USUAL_SKIN = "#c88c6e";

/** From 0 for the darkest skin to 1 for fair ones, as the light sees it. */
export function fairness(tone: string): number {
  const { r, g, b } = new Color(tone);
  return clamp((r + g + b) / 0.9);
}

/** Nobody takes a driver in bright orange for naked. */
const MOST_VIVID = 0.46;

/** The same colours, with that of skin on the seams. */
export function withVisibleSuit<Driver extends Partial<PodiumDriver>>(driver: Driver): Driver {
  const { color, accent = "#14161b", trim = "#eceae4" } = driver;
  if (!color || !isLikeSkin(color) || isLikeSkin(accent)) return driver;
  return { ...driver, color: accent, accent: trim, trim: color };
}

/** From pale pink over orange to brown. */
function isLikeSkin(color: string): boolean {
  const { h, s, l } = new Color(color).getHSL({ h: 0, s: 0, l: 0 }, SRGBColorSpace);
  const isPink = h > 0.93 && l > 0.72;
  // Pastels count as saturated there, though they are pale.
  const chroma = s * (1 - Math.abs(2 * l - 1));
  return s > 0.18 && chroma <= MOST_VIVID && l > 0.25 && l < 0.9 && (isPink || (h > 0.015 && h < 0.13));
}
