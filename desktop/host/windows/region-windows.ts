// One window over the game for each region. It stays open when nothing of it shows there: its page draws nothing then,
// and goes on recording what replays show again.

import type { DisplayInfo } from "../../../contract/bridge";
import type { AlignY, Configuration } from "../../../contract/configuration";
import { REGIONS, type Region } from "../../../contract/regions";
import {
  alignmentFactor,
  displayBounds,
  fillsDisplay,
  groupFrameMetrics,
  normalizeAlignment,
  resolveDisplay,
} from "../../ui/region-geometry";
import { regionSize } from "../regions/region-config";
import type { Bounds, OverlayPlan } from "./windows";

export function regionWindows(
  config: Configuration,
  displays: readonly DisplayInfo[],
  origin: string,
): OverlayPlan[] {
  return REGIONS.map((region) => ({
    kind: "overlay",
    name: region,
    address: `${origin}/${region}.html?target=game`,
    bounds: regionBounds(config, region, displays),
    // Whatever the display's own scaling, and however far the whole picture is enlarged to fill it.
    pageWidth: (regionSize(config, region).width * config.regions[region].scale.game) / 100,
    takesInput: false,
  }));
}

function regionBounds(config: Configuration, region: Region, displays: readonly DisplayInfo[]): Bounds {
  const settings = config.regions[region];
  const display = resolveDisplay(displays, settings.displayId, settings.displayKey);
  const bounds = displayBounds(display);
  const scale = settings.scale.game / 100;
  const frame = groupFrameMetrics(region, settings, display, scale, regionSize(config, region));
  const { alignX, alignY } = normalizeAlignment(fillsDisplay(region, settings) ? {} : settings.position);
  // The tower has as many rows as the display has room for.
  if (region === "left") frame.height = Math.max(frame.height, roomAround(frame.y, alignY));
  return {
    x: Math.round(bounds.x + (frame.x - alignmentFactor(alignX) * frame.width) * bounds.width),
    y: Math.round(bounds.y + (frame.y - alignmentFactor(alignY) * frame.height) * bounds.height),
    width: Math.round(frame.width * bounds.width),
    height: Math.round(frame.height * bounds.height),
  };
}

/** The share of the display's height that is free on the aligned side of a point. */
function roomAround(y: number, alignY: AlignY): number {
  if (alignY === "top") return 1 - y;
  return alignY === "bottom" ? y : 2 * Math.min(y, 1 - y);
}
