// What the cards between live picture and replay are painted with. They belong to the same family as the title cards of the
// full-screen tables: light letters and red dots on a violet near-black.

import { COLOURS } from "../common/look";

export const PALETTE = {
  letters: COLOURS.text,
  accent: COLOURS.live,
  outline: "#090715",

  backdrop: ["#0c0a18", "#1b1828", "#241e33", "#181623", "#090715"],
  glow: "#b3261f",
  lines: "#6f6a80",
  lineBodies: "rgb(120 112 145 / 9%)",
  roof: ["#0d0b18", "#37373d", "#181623"],
  lights: "#f3eef0",
  lightStreaks: "rgb(245 89 80)",
  floor: ["#5d2029", "#241b29", "#141120", "#090715"],
  floorLines: ["#f55950", "#d4d3d8"],

  logoBody: "#4a4658",
  logoRim: "#ffffff",
  logoShadow: "rgb(0 0 0 / 75%)",
  logoSheen: [
    [0, "rgb(255 255 255 / 45%)"],
    [0.3, "rgb(255 255 255 / 0%)"],
    [0.65, "rgb(9 7 21 / 20%)"],
    [1, "rgb(255 255 255 / 10%)"],
  ],
  captionWriting: "#bc1830",

  lapGround: "#110f1c",
  lapBands: COLOURS.live,
  lapDots: "#b8141a",
  lapBars: "#37324a",
  lapFlash: "#eb0000",
} as const;
