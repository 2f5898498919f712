// One window over the game for each region. It stays open when nothing of it shows there, since its page goes on recording what
// replays show again, but out of the picture, where it costs the game nothing.

import type { DisplayInfo } from "../../../contract/bridge";
import type { AlignX, AlignY, Configuration } from "../../../contract/configuration";
import { REGIONS, type Region, TARGETS, type Target } from "../../../contract/regions";
import {
  alignmentFactor,
  alignmentOf,
  clamp,
  displayBounds,
  dragAxisLimits,
  groupFrameMetrics,
  regionSize,
  resolveDisplay,
} from "../../region-geometry";
import type { Bounds, GameWindowPlan } from "./windows";

/** So much of the display's height it has at least, wherever it stands. */
const LEAST_TOWER = 0.4;
const EMPTY_PAGE = "about:blank";

export function regionWindows(
  config: Configuration,
  displays: readonly DisplayInfo[],
  origin: string,
): GameWindowPlan[] {
  const hasOutput = (region: Region, ...targets: Target[]) =>
    Object.values(config.regions[region].items).some((outputs) => targets.some((target) => outputs[target]));
  // The last one lies above the others: the full picture's cards cover the cuts.
  return REGIONS.toReversed().map((region) => ({
    kind: "overGame",
    name: region,
    address: hasOutput(region, ...TARGETS) ? `${origin}/${region}.html?target=game` : EMPTY_PAGE,
    bounds: {
      ...regionBounds(config, region, displays),
      ...(hasOutput(region, "game") ? {} : { x: besideDisplays(displays) }),
    },
    // Whatever the display's own scaling, and however far the whole picture is enlarged to fill it.
    pageWidth: (regionSize(config, region).width * config.regions[region].scale.game) / 100,
    takesInput: false,
    needsGame: true,
  }));
}

function besideDisplays(displays: readonly DisplayInfo[]): number {
  return Math.max(...[resolveDisplay([]), ...displays].map(({ bounds }) => bounds.x + bounds.width));
}

function regionBounds(config: Configuration, region: Region, displays: readonly DisplayInfo[]): Bounds {
  const settings = config.regions[region];
  const display = resolveDisplay(displays, settings.displayId, settings.displayKey);
  const bounds = displayBounds(display);
  const scale = settings.scale.game / 100;
  const frame = groupFrameMetrics(region, settings, display, scale, regionSize(config, region));
  // Its page shrinks what a window has no room for.
  if (region !== "fullscreen") {
    frame.width = Math.min(1, frame.width);
    frame.height = Math.min(1, frame.height);
  }
  const { alignX, alignY } = alignmentOf(region, settings);
  // The tower has as many rows as the display has room for.
  const leastHeight = region === "left" ? Math.min(LEAST_TOWER, frame.height) : frame.height;
  // It may come from a larger display, or have grown since it was put there.
  frame.y = inside(frame.y, leastHeight, alignY);
  if (region === "left") frame.height = roomAround(frame.y, alignY);
  frame.x = inside(frame.x, frame.width, alignX);
  return {
    x: Math.round(bounds.x + (frame.x - alignmentFactor(alignX) * frame.width) * bounds.width),
    y: Math.round(bounds.y + (frame.y - alignmentFactor(alignY) * frame.height) * bounds.height),
    width: Math.round(frame.width * bounds.width),
    height: Math.round(frame.height * bounds.height),
  };
}

/** The nearest anchor with which the whole frame stays on the display. */
function inside(anchor: number, length: number, align: AlignX | AlignY): number {
  const { min, max } = dragAxisLimits(length, align);
  return clamp(anchor, min, max);
}

/** The share of the display's height that is free on the aligned side of a point. */
function roomAround(y: number, alignY: AlignY): number {
  if (alignY === "top") return 1 - y;
  return alignY === "bottom" ? y : 2 * Math.min(y, 1 - y);
}
