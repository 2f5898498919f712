// The graphics that this version has, by their names in the display order, and how each takes its place. A graphic
// that gets built gets its row here; everything else the host refuses to show.

import type { Configuration } from "../../../contract/configuration";
import type { HostMessages } from "../../../contract/feed";
import { REGION_ITEMS, REGIONS, type Region, type RegionItem } from "../../../contract/regions";

export interface Graphic {
  /**
   * When it asks for its region: `always`, while one of its pages reports that it is `active`, or only during a
   * `show` that the host started.
   */
  wantsRegion: "always" | "active" | "show";
  /** How long one showing lasts, its exit included. */
  showMs(config: Configuration): number;
  /**
   * What the host tells its pages to start a showing by hand that lasts so long, its exit included. Without it, a place
   * in the region is enough.
   */
  previewMessage?(showMs: number): PreviewMessage;
  /** It stands above these, and so need not be cut off when one of them takes over the region. */
  finishesAbove?: readonly RegionItem[];
}

export type PreviewMessage = {
  [Kind in "NametagRequest" | "LaptimingPreview"]: { event: Kind; data: HostMessages[Kind] };
}["NametagRequest" | "LaptimingPreview"];

export type Graphics = Readonly<Partial<Record<RegionItem, Graphic>>>;

/** A graphic that is always there is put forward this long when the operator asks for it. */
const PUT_FORWARD_MS = 10_000;
const CARD_SHOWN_MS = 6000;
const CARD_EXIT_MS = 160;
/** With the way of the message to the page. */
const TAG_EXIT_MS = 500;

export const SHOWINGS = Object.freeze<Graphics>({
  standings: { wantsRegion: "always", showMs: () => PUT_FORWARD_MS },
  trackmap: { wantsRegion: "always", showMs: () => PUT_FORWARD_MS },
  laptiming: {
    wantsRegion: "active",
    showMs: () => CARD_SHOWN_MS + CARD_EXIT_MS,
    previewMessage: (showMs) => ({
      event: "LaptimingPreview",
      data: { previewDurationMs: showMs - CARD_EXIT_MS },
    }),
  },
  nametag: {
    wantsRegion: "active",
    showMs: ({ nametag }) => nametag.showDuration * 1000 + TAG_EXIT_MS,
    previewMessage: (showMs) => ({ event: "NametagRequest", data: { durationMs: showMs - TAG_EXIT_MS } }),
    finishesAbove: ["laptiming"],
  },
});

/** The six kinds of the information graphic are items of their own; the graphic itself is none. */
export function isRegionItem(name: string): name is RegionItem {
  return REGIONS.some((region) => (REGION_ITEMS[region] as readonly string[]).includes(name));
}

/** Every item belongs to exactly one region. */
export function regionOf(item: RegionItem): Region {
  const region = REGIONS.find((name) => (REGION_ITEMS[name] as readonly string[]).includes(item));
  if (!region) throw new Error(`No region lists the item "${item}".`);
  return region;
}
