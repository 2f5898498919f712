// The film's colours, in one place: near-black where operators' logos stand, and one light grey in which every part of it meets
// the next.

export const PALETTE = Object.freeze({
  /** Title, cards and everything else that is dark. */
  stage: "#090715",
  stageLit: "#1c1928",
  /** Hall, haze and fades to light. The full-screen tables begin with the same grey. */
  light: "#f0f0f0",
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
  /** Tubes of red light. */
  tube: { casing: "#4a0a07", side: "#b00e05", hot: "#ffc4b4" },
});

/** The light grey in every channel, for shaders. */
export const LIGHT = 0.941;

/** The near-black of the stage, for shaders. */
export const STAGE = glslColour(PALETTE.stage);

/** The venue from the air and the land around it, before any haze. */
export const GROUND = Object.freeze({
  /** What blurs out at the picture's edges. */
  land: "rgb(215,219,214)",
  haze: [
    [0, "rgba(214,224,212,0)"],
    [0.45, "rgba(214,224,212,.42)"],
    [1, "rgba(222,228,224,.86)"],
  ],
  farmFields: ["rgba(176,196,150,.5)", "rgba(206,200,160,.5)"],
  furrow: "rgba(120,136,96,.16)",
  /** Around a drawn venue; the last one is bare. */
  fieldTones: [
    "rgba(176,196,150,.42)",
    "rgba(150,180,134,.38)",
    "rgba(206,200,160,.4)",
    "rgba(190,196,182,.20)",
  ],
  crown: "#8fae84",
  litCrown: "#a9c49b",
  road: { verge: "rgba(169,180,170,.22)", edge: "#edeee7", surface: "#b1bab4", line: "#eef0ea" },
  service: { edge: "#dfe3da", surface: "#b8c0b8" },
  runOff: { usual: "#b6c5a3", third: "#c9c6a8", edge: "#dfe1ce" },
  yard: { usual: "#bcc3ba", apron: "#c6cbc2", stand: "#bec8b4", bay: "#e4e8e0" },
  paving: "#bcc3ba",
  pavingEdge: "#dfe3da",
  water: "#a9cfe0",
  waterEdge: "rgba(226,240,243,.75)",
  bridge: "#cdd2ca",
  bridgeEdge: "#e6e9e3",
  inactive: "#a5aca5",
  pitRim: "#d4d9c4",
  track: "#6c7370",
  trackRim: "#d4d9c4",
  roof: "#dfe2db",
  shade: "rgba(57,72,62,.3)",
  /** Where something stands. */
  foot: "rgba(57,72,62,.13)",
} as const);

/** For shaders, as it is written: the films' colours never go through linear light. */
export function glslColour(colour: string): string {
  const channels = [1, 3, 5].map((at) => (Number.parseInt(colour.slice(at, at + 2), 16) / 255).toFixed(4));
  return `vec3(${channels.join(", ")})`;
}
