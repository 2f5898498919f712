// The film's colours, in one place: near-black where operators' logos stand, and one light grey in which every part of it meets
// the next.

export const PALETTE = Object.freeze({
  /** Title, cards and everything else that is dark. */
  stage: "#090715",
  stageLit: "#1c1928",
  /** Hall, haze and fades to light. The full-screen tables begin with the same grey. */
  light: "#f0f0f0",
  ink: "#15141b",
  /** Letters on light walls and in haze. */
  wallInk: "#4a4a56",
  text: "#ffffff",
  quietText: "#a9a7b3",
  accent: "#f01206",
  sectors: ["#f30620", "#24d1fe", "#e5fa39"],
  zone: "#fa0622",
  detection: "#47ff13",
  /** The title's stone, slab by slab, and the letters on it. */
  stone: ["#413d4c", "#4d4a57"],
  letter: { front: "#dddce1", side: "#6f6c80" },
  /** Tubes of red light, and what they throw on the stone. */
  tube: { casing: "#4a0a07", side: "#b00e05", hot: "#ffc4b4", shine: "#ff4222" },
});

/** The light grey in every channel, for shaders. */
export const LIGHT = 0.941;
