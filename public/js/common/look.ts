// The colours that mean something, once for all graphics. Canvases read them here; the region's page hands them to the style
// sheets under the same names: `var(--live)`, `var(--tyre-S)`.

import { TYRE_TABLE } from "../driver-format-core";

export const COLOURS = Object.freeze({
  text: "#d4d3d8",
  /** The leader, and what is live. */
  live: "#f01206",
  /** The leader's place where it stands in small digits, which must be readable on it. */
  "live-cell": "#b10000",
  /** Yellow flags, and nothing else. */
  caution: "#ebd024",
  // Times: the best of all, the driver's own best, and any other.
  best: "#8a16ad",
  /** The same for letters, which must be readable on a dark card. */
  "best-text": "#c46ee3",
  better: "#22b52b",
  slower: "#cfa906",
});

/** Behind the texts of cards: a driver's colour must be readable on it. */
export const CARD_BACKGROUND = "#14141A";
/** The same on those with a large picture of the car. */
export const CAR_CARD_BACKGROUND = "#0D0E18";

export function handColoursTo({ style }: HTMLElement): void {
  for (const [name, colour] of Object.entries(COLOURS)) style.setProperty(`--${name}`, colour);
  for (const [letter, { color }] of Object.entries(TYRE_TABLE)) style.setProperty(`--tyre-${letter}`, color);
}
