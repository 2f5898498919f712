// Keeps the regions' state for the host: pages and operator tell it what happens, and it tells the pages what shows.

import type { HostAnswer } from "../../../contract/bridge";
import { REGION_CLIENTS, REGIONS, type Region, type RegionClientName } from "../../../contract/regions";
import type { RegionActions } from "../bridge/operations";
import type { Feed, Page } from "../feed/feed";
import {
  type Circumstances,
  playbackTargets,
  REGIONS_AT_START,
  type RegionEvent,
  type RegionsStep,
  regionState,
  type Show,
  showNow,
  stepRegions,
} from "./regions";
import { isRegionItem, SHOWINGS } from "./showings";

export interface Schedule extends RegionActions {
  happen(event: RegionEvent): void;
  /** The regions that follow the simulator's replay. */
  following(): Region[];
  stop(): void;
}

/** Showings end between two frames too, and when the simulator is closed. */
const CHECK_MS = 200;
/** Less is only an entrance and an exit. */
const WORTH_SHOWING_MS = 1500;

export function createSchedule(feed: Feed, now: () => Omit<Circumstances, "graphics">): Schedule {
  let regions = REGIONS_AT_START;
  const circumstances = () => ({ ...now(), graphics: SHOWINGS });

  function take({ regions: next, started }: RegionsStep): void {
    regions = next;
    // Pages refuse a showing while their region does not list them.
    feed.refresh("RegionState");
    for (const show of started) beginShow(show);
  }

  function beginShow({ item, byHand, endsAtMs }: Show, isMeant?: (page: Page) => boolean): void {
    const leftMs = Math.round(endsAtMs - performance.now());
    const preview = byHand && leftMs > WORTH_SHOWING_MS && SHOWINGS[item]?.previewMessage?.(leftMs);
    if (preview) feed.send(preview.event, () => preview.data, isMeant);
  }

  function happen(event: RegionEvent): void {
    take(stepRegions(regions, event, circumstances(), performance.now()));
  }
  const timer = setInterval(() => happen({ kind: "time" }), CHECK_MS);

  const playback = (): HostAnswer<{ regions: Record<string, boolean> }> => ({
    ok: true,
    regions: Object.fromEntries(REGIONS.map((region) => [region, regions.playback[region] === true])),
  });

  feed.keep("RegionState", ({ target }) => regionState(regions, target, circumstances(), performance.now()));
  feed.keep("PlaybackModeState", () => playbackTargets(regions));
  feed.on("OverlayActivity", ({ active }, page) => {
    const item = page.region && REGION_CLIENTS[page.client as RegionClientName].overlay;
    if (item && isRegionItem(item))
      happen({ kind: "pageActivity", page: page.id, item, target: page.target, active });
  });
  // A page that opens or reloads in the middle joins in: the others make room for it until the end.
  feed.onGreeted(({ id }) => {
    for (const show of regions.running) beginShow(show, (page) => page.id === id);
  });
  feed.onGone((page) => happen({ kind: "pageClosed", page: page.id }));

  return {
    happen,
    following: () => REGIONS.filter((region) => regions.playback[region]),
    showNow(item) {
      const { answer, ...step } = showNow(regions, item, circumstances(), performance.now());
      take(step);
      return answer;
    },
    setPlayback(region, on) {
      happen({ kind: "playbackMode", region, on });
      const inRegion = (page: Page) => page.region === region;
      if (!on) feed.send("HighlightSnapshotEnd", () => ({}), inRegion);
      feed.refresh("PlaybackModeState");
      return playback();
    },
    playback,
    stop: () => clearInterval(timer),
  };
}
