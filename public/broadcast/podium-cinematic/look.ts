// What the film's four scenes look like once the camera has them: light, bloom and colour of each.

import { Color } from "three";
import type { CrowdRecord } from "../podium-3d/crowd";
import type { BlockId } from "./timeline";

type Colour = readonly [red: number, green: number, blue: number];

export interface Look {
  /** How much of the scene's light reaches the film. */
  exposure: number;
  bloom: number;
  /** Light below this doesn't glow. */
  bloomThreshold: number;
  whiteBalance: Colour;
  /** What the shadows are tinted with, and how strong the lights are. */
  lift: Colour;
  gain: Colour;
  contrast: number;
  saturation: number;
  vignette: number;
  fringe: number;
  grain: number;
}

const BASE: Look = {
  exposure: 0.9,
  bloom: 0.07,
  bloomThreshold: 1.1,
  whiteBalance: [1.06, 1, 0.9],
  lift: [0.012, 0.02, 0.03],
  gain: [1.03, 1, 0.95],
  contrast: 0.22,
  saturation: 1.06,
  vignette: 0.32,
  fringe: 0.5,
  grain: 0.02,
};

const look = (own: Partial<Look>): Readonly<Look> => Object.freeze({ ...BASE, ...own });

export const LOOKS: Readonly<Record<BlockId, Readonly<Look>>> = Object.freeze({
  cars: look({ exposure: 0.98, whiteBalance: [1.08, 1, 0.86], contrast: 0.26 }),
  champagne: look({
    exposure: 0.95,
    bloom: 0.09,
    bloomThreshold: 0.9,
    whiteBalance: [1.07, 1, 0.9],
    vignette: 0.4,
  }),
  room: look({
    exposure: 1,
    bloom: 0.11,
    bloomThreshold: 0.8,
    whiteBalance: [1.02, 1, 0.97],
    lift: [0.018, 0.01, 0.012],
    gain: [1.02, 0.99, 0.97],
    contrast: 0.18,
    saturation: 1.02,
    vignette: 0.45,
  }),
  podium: look({
    exposure: 1,
    bloom: 0.08,
    bloomThreshold: 1.15,
    whiteBalance: [1.09, 1, 0.86],
    contrast: 0.24,
    saturation: 1.08,
  }),
});

const BRIGHT_SHIRTS = ["#e4ddd0", "#c8434c", "#e3bb62", "#6f93bd", "#94ab8b"].map(
  (color) => new Color(color),
);

/** From afar, thousands in the drivers' colours run together. About half of them change into something else, always the same ones. */
export function mixCrowd({ tiers }: Pick<CrowdRecord, "tiers">): void {
  const worn = new Color();
  for (const [tier, { bodies }] of tiers.entries()) {
    for (let i = 0; i < bodies.count; i++) {
      const own = Math.abs((Math.sin((i + 1) * 12.9898 + tier * 78.233) * 43758.5453) % 1);
      if (own >= 0.52) continue;
      bodies.getColorAt(i, worn);
      if (worn.r + worn.g + worn.b < 1.4 || own < 0.3) {
        bodies.setColorAt(i, BRIGHT_SHIRTS[Math.floor(own * 97) % BRIGHT_SHIRTS.length]!);
      }
    }
    bodies.instanceColor!.needsUpdate = true;
  }
}
