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

/** The land around the circuit of the 3D map, in the light of noon and before any haze. */
export const VENUE = Object.freeze({
  /** By what it is used for. No two fields have the same colour. */
  land: {
    pasture: ["#8d9d69", "#839462", "#959f6e"],
    meadow: ["#a1a873", "#99a06d", "#a9ae7e"],
    corn: ["#bfb28a", "#b7ab81", "#afa77b"],
    stubble: ["#c7bd9b", "#bfb594", "#ccc3a6"],
    ploughed: ["#a8967b", "#9f9074", "#af9d82"],
    rape: ["#bdb770", "#b8b272", "#c2bc7b"],
    scrub: ["#b9aa86", "#b3a57f", "#c0b18d"],
    dust: ["#cbbb97", "#c5b48f", "#d0c1a0"],
    wood: ["#46593a"],
    town: ["#a3a68a", "#9da186", "#a8aa8f"],
    district: ["#a9aa9f", "#a3a49a", "#aeafa5"],
    parking: ["#a3a57c", "#a8a783", "#9c9f76"],
  },
  furrow: "rgba(88,84,50,.15)",
  fieldEdge: "rgba(235,232,200,.2)",
  hedge: "rgba(78,98,58,.5)",
  /** Laid over the land, so that farms show through it. */
  fieldTones: [
    "rgba(206,200,150,.16)",
    "rgba(120,140,86,.16)",
    "rgba(168,152,112,.14)",
    "rgba(190,196,182,.20)",
  ],
  /** On the venue's grounds, by the land around them. */
  grass: { fields: "#8ba06a", forest: "#869c66", dry: "#b4a97e", city: "#8da06d", streets: "#b0b2a7" },
  mown: "rgba(214,222,160,.13)",
  /** Leaves that the sun reaches, leaves in the shade, and the gaps between them. The last two are firs. */
  leaves: [
    ["#889a5d", "#627b45", "#3d5132"],
    ["#7d925a", "#5a7341", "#394c2f"],
    ["#909c64", "#687b46", "#415032"],
    ["#778a55", "#556d3e", "#36492e"],
    ["#979c69", "#70794a", "#464f32"],
    ["#81965f", "#5c7544", "#3a4f32"],
    ["#688060", "#486148", "#2f4334"],
    ["#60795b", "#425a43", "#2b3e30"],
  ] as const,
  underwood: "#42563a",
  oldWood: "24,40,34",
  youngWood: "196,200,130",
  water: "#86a5ad",
  bank: "#7f8d66",
  shallows: "rgba(190,207,196,.33)",
  glint: "rgba(232,242,240,.1)",
  ripple: "rgba(40,70,86,.08)",
  verge: "rgba(127,137,100,.47)",
  kerbstone: "rgba(232,232,220,.8)",
  lane: "#c2c1b6",
  paving: "#bcc3ba",
  /** Lit on the slope that looks up the picture. */
  roofs: [
    ["#b98c72", "#8f6753"],
    ["#b08069", "#865e4d"],
    ["#c09a80", "#967260"],
    ["#aaa79f", "#83817c"],
    ["#c6c2b7", "#9e9b92"],
    ["#9c9a97", "#787775"],
  ] as const,
  flatRoof: "#d0cec6",
  /** As often as they are seen. */
  cars: [
    "#e9eaea",
    "#e9eaea",
    "#dfe1e2",
    "#b9bdc1",
    "#b9bdc1",
    "#8b9096",
    "#3b3e44",
    "#3b3e44",
    "#2c2e33",
    "#a53a33",
    "#3f5f8f",
    "#5b7fa6",
    "#7d6a52",
  ],
  shade: "rgba(38,46,44,.42)",
});

/** For shaders, as it is written: the films' colours never go through linear light. */
export function glslColour(colour: string): string {
  const channels = [1, 3, 5].map((at) => (Number.parseInt(colour.slice(at, at + 2), 16) / 255).toFixed(4));
  return `vec3(${channels.join(", ")})`;
}
