// What a region's pages need to know of its settings: its size and place in the frame, and whom it shows.

import type { Configuration } from "../../../contract/configuration";
import type { RegionConfigEntry, RegionConfigRecord } from "../../../contract/feed";
import { REGION_CLASS_FILTER_GROUPS, REGIONS, type Region, type Target } from "../../../contract/regions";
import { alignmentOf, regionSize } from "../../region-geometry";

export function regionConfig(config: Configuration, target: Target): RegionConfigRecord {
  const entries = REGIONS.map((region) => [region, entryOf(config, region, target)]);
  return { regions: Object.fromEntries(entries) as Record<Region, RegionConfigEntry> };
}

export function showsPlayerClassOnly(config: Configuration, region: Region): boolean {
  return REGION_CLASS_FILTER_GROUPS.includes(region) && config.regions[region].classFilter === "playerClass";
}

function entryOf(config: Configuration, region: Region, target: Target): RegionConfigEntry {
  const settings = config.regions[region];
  const { scale, opacity, items } = settings;
  return {
    visible: Object.values(items).some((outputs) => outputs[target]),
    classFilter: showsPlayerClassOnly(config, region) ? "playerClass" : "all",
    scale: scale[target],
    opacity: opacity[target],
    ...alignmentOf(region, settings),
    ...regionSize(config, region),
  };
}
