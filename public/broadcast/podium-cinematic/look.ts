// What the film's four scenes look like once the camera has them: light, bloom and colour of each.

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
