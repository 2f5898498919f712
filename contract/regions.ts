// Which graphic lives in which output region, under which of its names. Host, panel and pages all read these tables.

export const TARGETS = ["game", "obs"] as const;
export type Target = (typeof TARGETS)[number];

// A page that does not say where it is shown is taken for a source in the streaming software.
export const DEFAULT_TARGET: Target = "obs";

export const REGIONS = [
  "fullscreen",
  "left",
  "top",
  "trackmap",
  "trackmap3d",
  "extra",
  "right",
  "bottom",
] as const;
export type Region = (typeof REGIONS)[number];

export const INFORMATION_KINDS = [
  "penalty",
  "fastestLap",
  "offTrack",
  "drsEnable",
  "lapsToGo",
  "newRaceLeader",
] as const;
export type InformationKind = (typeof INFORMATION_KINDS)[number];

/** The entries of each region's display order: its graphics, but for the six kinds of the information graphic. */
export const REGION_ITEMS = Object.freeze({
  fullscreen: Object.freeze([
    "intro",
    "championship",
    "pointsbyround",
    "raceresults",
    "podium",
    "replay",
  ] as const),
  left: Object.freeze(["standings"] as const),
  top: Object.freeze(INFORMATION_KINDS),
  trackmap: Object.freeze(["trackmap"] as const),
  trackmap3d: Object.freeze(["trackmap3d"] as const),
  extra: Object.freeze(["relative"] as const),
  right: Object.freeze(["racewinner", "pitstop", "corner"] as const),
  bottom: Object.freeze(["laptiming", "nametag", "poleposition", "last4laps", "livepoints"] as const),
}) satisfies Record<Region, readonly string[]>;
export type RegionItem = (typeof REGION_ITEMS)[Region][number];

/** The graphics that a region's page hosts, by configuration section. */
export const REGION_COMPONENTS = Object.freeze({
  fullscreen: Object.freeze(["intro", "championship", "pointsbyround", "raceresults", "podium"] as const),
  left: Object.freeze(["standings"] as const),
  top: Object.freeze(["information"] as const),
  trackmap: Object.freeze(["trackmap"] as const),
  trackmap3d: Object.freeze(["trackmap3d"] as const),
  extra: Object.freeze(["relative"] as const),
  right: Object.freeze(["pitstop", "corner", "racewinner"] as const),
  bottom: Object.freeze(["poleposition", "nametag", "laptiming", "last4laps", "livepoints"] as const),
}) satisfies Record<Region, readonly string[]>;
export type GraphicSection = (typeof REGION_COMPONENTS)[Region][number];

export interface RegionClient {
  overlay: string;
  region: Region;
}

const client = (overlay: string, region: Region): RegionClient => Object.freeze({ overlay, region });

/**
 * The names under which pages announce themselves. The tower has three names: its pages say `tower` (or `standings`),
 * settings, region lists and playback targets say `standings`, and its stored replay state stands under `tower`.
 */
export const REGION_CLIENTS = Object.freeze({
  relative: client("relative", "extra"),
  intro: client("intro", "fullscreen"),
  championship: client("championship", "fullscreen"),
  pointsbyround: client("pointsbyround", "fullscreen"),
  raceresults: client("raceresults", "fullscreen"),
  podium: client("podium", "fullscreen"),
  tower: client("standings", "left"),
  standings: client("standings", "left"),
  // The item of an information page is the kind in its address, not this name.
  information: client("information", "top"),
  trackmap: client("trackmap", "trackmap"),
  trackmap3d: client("trackmap3d", "trackmap3d"),
  pitstop: client("pitstop", "right"),
  corner: client("corner", "right"),
  racewinner: client("racewinner", "right"),
  poleposition: client("poleposition", "bottom"),
  last4laps: client("last4laps", "bottom"),
  livepoints: client("livepoints", "bottom"),
  nametag: client("nametag", "bottom"),
  laptiming: client("laptiming", "bottom"),
});
export type RegionClientName = keyof typeof REGION_CLIENTS;

/** Sequences that may take the whole picture: while one runs, every other region carries its block status. */
export const BLOCKING_ITEMS = Object.freeze([
  "intro",
  "championship",
  "pointsbyround",
  "raceresults",
  "podium",
] as const);
export type BlockingItem = (typeof BLOCKING_ITEMS)[number];
export type RegionStatusName = "open" | `blocked-by-${BlockingItem}`;

/** Pit cards finish their exit after the host has emptied their list, so they may show without being listed. */
export const ALWAYS_LISTED_ITEM = "pitstop";

/** What a miniclip reel hides while it leaves the other graphics on. */
export const MINICLIP_GRAPHICS_HIDDEN: ReadonlySet<string> = new Set([
  "poleposition",
  "laptiming",
  "last4laps",
  "livepoints",
]);

/** The size each region's page is drawn for, in pixels. The two that have formats list them below. */
export const REGION_SIZES = Object.freeze({
  fullscreen: Object.freeze({ width: 1920, height: 1080 }),
  left: Object.freeze({ width: 480, height: 1080 }),
  top: Object.freeze({ width: 960, height: 200 }),
  trackmap: Object.freeze({ width: 480, height: 450 }),
  trackmap3d: Object.freeze({ width: 235, height: 720 }),
  extra: Object.freeze({ width: 300, height: 256 }),
  right: Object.freeze({ width: 480, height: 610 }),
  bottom: Object.freeze({ width: 960, height: 220 }),
}) satisfies Record<Region, { width: number; height: number }>;

export const FULLSCREEN_ASPECTS = Object.freeze({
  "16:9": Object.freeze({ width: 1920, height: 1080 }),
  "16:10": Object.freeze({ width: 1920, height: 1200 }),
  "21:9": Object.freeze({ width: 2560, height: 1080 }),
  "4:3": Object.freeze({ width: 1440, height: 1080 }),
});
export type FullscreenAspect = keyof typeof FULLSCREEN_ASPECTS;

export const TRACKMAP3D_SIZES = Object.freeze({
  column: Object.freeze({ width: 235, height: 720 }),
  vertical: Object.freeze({ width: 450, height: 800 }),
  wide: Object.freeze({ width: 800, height: 450 }),
  square: Object.freeze({ width: 800, height: 800 }),
});
export type Trackmap3dFormat = keyof typeof TRACKMAP3D_SIZES;

/** Regions that can be limited to the player's car class. */
export const CLASS_FILTER_REGIONS: readonly Region[] = Object.freeze([
  "left",
  "top",
  "trackmap",
  "right",
  "bottom",
]);

/** These graphics dim themselves from their settings message; the region page dims the others. */
export const SELF_DIMMING_CLIENTS: ReadonlySet<string> = new Set([
  "tower",
  "standings",
  "trackmap",
  "laptiming",
  "livepoints",
  "nametag",
  "pitstop",
  "corner",
  "information",
]);
