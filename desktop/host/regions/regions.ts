// Decides what each region shows. State, one event and the time go in; the next state and the showings that begin
// come out. What a region shows can be asked for at any moment in between.

import type { HostAnswer } from "../../../contract/bridge";
import type { Configuration } from "../../../contract/configuration";
import type { RegionStateRecord, RegionStatus } from "../../../contract/feed";
import type { SessionMode } from "../../../contract/positions";
import {
  BLOCKING_ITEMS,
  type BlockingItem,
  type InformationKind,
  REGION_COMPONENTS,
  REGION_ITEMS,
  REGIONS,
  type Region,
  type RegionItem,
  type Target,
} from "../../../contract/regions";
import { type Graphics, regionOf } from "./showings";

export interface Regions {
  readonly pages: readonly PageActivity[];
  readonly running: readonly Show[];
  readonly waiting: readonly WaitingShow[];
  /** Sequences that came by themselves in this session; they come once. */
  readonly cameByThemselves: readonly RegionItem[];
  /** Regions that follow the simulator's replay. Off at every start, never stored. */
  readonly playback: Readonly<Partial<Record<Region, boolean>>>;
}

/** What one page last said about being on screen. `page` tells two sockets with the same graphic apart. */
interface PageActivity {
  page: number;
  item: RegionItem;
  target: Target;
  active: boolean;
  sinceMs: number;
}

/** One showing with a known end: most graphics report nothing from the stream, so no report is waited for. */
export interface Show {
  item: RegionItem;
  /** The operator called it up. */
  byHand: boolean;
  endsAtMs: number;
}

interface WaitingShow {
  item: RegionItem;
  byHand: boolean;
  /** It waits for this one to end. */
  after?: string;
}

export type RegionEvent =
  | { kind: "time" }
  | { kind: "pageActivity"; page: number; item: RegionItem; target: Target; active: boolean }
  | { kind: "pageClosed"; page: number }
  /** Something in the race, or the operator, calls for this graphic. */
  | { kind: "show"; item: RegionItem; byHand: boolean }
  | { kind: "sessionBegan"; mode: SessionMode }
  | { kind: "playbackMode"; region: Region; on: boolean };

export interface Circumstances {
  config: Configuration;
  graphics: Graphics;
  /** Cars are known; without any, every graphic is empty. */
  hasCars: boolean;
  /** The replay stands at a moment that the host never saw: regions that follow it have nothing true to show. */
  isReplayBlank: boolean;
}

export interface RegionsStep {
  regions: Regions;
  /** Showings that begin now; their pages are to be told. */
  started: Show[];
}

export const REGIONS_AT_START: Regions = Object.freeze({
  pages: [],
  running: [],
  waiting: [],
  cameByThemselves: [],
  playback: {},
});

// A graphic that leaves keeps its place for a moment. Its next card, or its page after a reload, is often only a
// blink away, and another graphic must not flash up in between.
const KEEPS_PLACE_MS = 1000;

export function stepRegions(
  regions: Regions,
  event: RegionEvent,
  circumstances: Circumstances,
  nowMs: number,
): RegionsStep {
  return startWaiting(
    endShows(take(regions, event, circumstances, nowMs), circumstances, nowMs),
    circumstances,
    nowMs,
  );
}

/** The operator wants to see a graphic now. A refusal changes nothing. */
export function showNow(
  regions: Regions,
  item: string,
  circumstances: Circumstances,
  nowMs: number,
): RegionsStep & { answer: HostAnswer<{ queued: boolean }> } {
  const refuse = (code: string) => ({ regions, started: [], answer: { ok: false as const, code } });
  if (!isBuilt(item, circumstances.graphics)) return refuse("show.notAvailable");
  const region = regionOf(item);
  const { config } = circumstances;
  if (!isOn(config, region, item, "game") && !isOn(config, region, item, "obs"))
    return refuse("show.switchedOff");
  if (!circumstances.hasCars) return refuse("show.nothingToShow");
  const step = stepRegions(regions, { kind: "show", item, byHand: true }, circumstances, nowMs);
  const queued = !step.started.some((show) => show.item === item);
  return { ...step, answer: { ok: true, queued } };
}

export function regionState(
  regions: Regions,
  target: Target,
  circumstances: Circumstances,
  nowMs: number,
): RegionStateRecord {
  const statuses = REGIONS.map((region): [Region, RegionStatus] => [
    region,
    statusOf(regions, region, target, circumstances, nowMs),
  ]);
  return {
    regions: Object.fromEntries(statuses) as Record<Region, RegionStatus>,
    enabled: Object.assign({}, ...statuses.map(([, status]) => status.enabled)),
  };
}

/** The feed names graphics where the panel names regions. */
export function playbackTargets(regions: Regions): Record<string, boolean> {
  return Object.fromEntries(
    REGIONS.flatMap((region) =>
      REGION_COMPONENTS[region].map((section) => [section, regions.playback[region] === true]),
    ),
  );
}

function take(regions: Regions, event: RegionEvent, { config }: Circumstances, nowMs: number): Regions {
  switch (event.kind) {
    case "time":
      return regions;
    case "pageActivity": {
      const { page, item, target, active } = event;
      const others = regions.pages.filter((entry) => entry.page !== page);
      // Every page says so when it has loaded. It has left no place that could be kept.
      if (!active && !regions.pages.some((entry) => entry.page === page && entry.active)) return regions;
      return { ...regions, pages: [...others, { page, item, target, active, sinceMs: nowMs }] };
    }
    case "pageClosed": {
      const left = (entry: PageActivity) => ({ ...entry, active: false, sinceMs: nowMs });
      const pages = regions.pages.map((entry) =>
        entry.page === event.page && entry.active ? left(entry) : entry,
      );
      return { ...regions, pages };
    }
    case "show":
      return want(regions, { item: event.item, byHand: event.byHand });
    case "sessionBegan": {
      const fresh = {
        ...regions,
        cameByThemselves: [],
        waiting: regions.waiting.filter((show) => show.byHand),
      };
      const due = BLOCKING_ITEMS.filter(
        (item) => config[item].autoStartSession && config[item].sessionFilter[event.mode],
      );
      return due.reduce<Regions>((next, item) => comeByItself(next, item, config), fresh);
    }
    case "playbackMode":
      return { ...regions, playback: { ...regions.playback, [event.region]: event.on } };
  }
}

function want(regions: Regions, show: WaitingShow): Regions {
  const others = regions.waiting.filter((waiting) => waiting.item !== show.item);
  return { ...regions, waiting: [...others, show] };
}

function comeByItself(regions: Regions, item: BlockingItem, config: Configuration): Regions {
  if (regions.cameByThemselves.includes(item)) return regions;
  const after = config[item].startAfter || undefined;
  return {
    ...want(regions, { item, byHand: false, after }),
    cameByThemselves: [...regions.cameByThemselves, item],
  };
}

function endShows(regions: Regions, { config }: Circumstances, nowMs: number): Regions {
  const ended = regions.running.filter((show) => show.endsAtMs <= nowMs);
  const pages = regions.pages.filter((entry) => entry.active || nowMs - entry.sinceMs < KEEPS_PLACE_MS);
  const rest = { ...regions, pages, running: regions.running.filter((show) => !ended.includes(show)) };
  const followers = BLOCKING_ITEMS.filter((item) =>
    ended.some((show) => show.item === config[item].startAfter),
  );
  return followers.reduce<Regions>((next, item) => comeByItself(next, item, config), rest);
}

function startWaiting(regions: Regions, circumstances: Circumstances, nowMs: number): RegionsStep {
  const { config, graphics, hasCars } = circumstances;
  const started: Show[] = [];
  let running = regions.running;
  const waiting = regions.waiting.filter((show) => {
    const graphic = graphics[show.item];
    const region = regionOf(show.item);
    const isSwitchedOn = isOn(config, region, show.item, "game") || isOn(config, region, show.item, "obs");
    if (!graphic || !isSwitchedOn) return false;
    // Whatever is neither on screen nor about to be counts as over, or a sequence would wait for ever.
    const isAhead = (other: { item: string }) => other.item === show.after;
    if (running.some(isAhead) || regions.waiting.some(isAhead)) return true;
    if (!hasCars || isTaken(region, running, config)) return true;
    // The newest graphic called up by hand has the region to itself.
    if (show.byHand) running = running.filter((other) => !other.byHand || regionOf(other.item) !== region);
    const beginning = { item: show.item, byHand: show.byHand, endsAtMs: nowMs + graphic.showMs(config) };
    running = [...running.filter((other) => other.item !== show.item), beginning];
    started.push(beginning);
    return false;
  });
  return { regions: { ...regions, running, waiting }, started };
}

function isTaken(region: Region, running: readonly Show[], config: Configuration): boolean {
  if (region === "fullscreen") return running.some((show) => regionOf(show.item) === "fullscreen");
  return blockingShow(running, config) !== undefined;
}

function blockingShow(running: readonly Show[], config: Configuration): BlockingItem | undefined {
  return BLOCKING_ITEMS.find(
    (item) => config[item].blockOthers && running.some((show) => show.item === item),
  );
}

function statusOf(
  regions: Regions,
  region: Region,
  target: Target,
  circumstances: Circumstances,
  nowMs: number,
): RegionStatus {
  const { config, graphics, isReplayBlank } = circumstances;
  const order = displayOrder(region, config);
  const enabled = Object.fromEntries(order.map((item) => [item, isOn(config, region, item, target)]));
  const blockedBy = region === "fullscreen" ? undefined : blockingShow(regions.running, config);
  const empty = { status: "open" as const, visible: [], manual: [], covered: [], enabled };
  if (blockedBy) return { ...empty, status: `blocked-by-${blockedBy}` };
  if (regions.playback[region] && isReplayBlank) return empty;

  const candidates = order.filter((item) => enabled[item] && graphics[item]);
  const manual = candidates.filter((item) =>
    regions.running.some((show) => show.byHand && show.item === item),
  );
  if (manual.length > 0) {
    const covered = candidates.filter((item) => !manual.includes(item));
    return { status: "open", visible: manual, manual, covered, enabled };
  }

  const winners = (wanting: RegionItem[]) => {
    const pinned = wanting.filter((item) => config.layout[region].fixed[item] === true);
    return pinned.length > 0 ? pinned : wanting.slice(0, 1);
  };
  const wanting = candidates.filter((item) => wantsRegion(regions, item, target, circumstances, nowMs));
  const first = winners(wanting);
  const visible = wanting.filter(
    (item) => first.includes(item) || isFinishingAbove(regions, item, first, target, graphics),
  );
  const covered = candidates.filter(
    (item) =>
      !visible.includes(item) &&
      !winners(candidates.filter((each) => each === item || wanting.includes(each))).includes(item),
  );
  return { status: "open", visible, manual, covered, enabled };
}

/** A graphic that came before those which now have the region, and is in nobody's way. */
function isFinishingAbove(
  { pages }: Regions,
  item: RegionItem,
  others: readonly RegionItem[],
  target: Target,
  graphics: Graphics,
): boolean {
  const pageOf = (wanted: RegionItem) =>
    pages.find((page) => page.item === wanted && page.target === target && page.active);
  const cameAt = pageOf(item)?.sinceMs ?? Number.POSITIVE_INFINITY;
  return others.every(
    (other) =>
      graphics[item]?.finishesAbove?.includes(other) === true && (pageOf(other)?.sinceMs ?? 0) > cameAt,
  );
}

function wantsRegion(
  regions: Regions,
  item: RegionItem,
  target: Target,
  { graphics, hasCars }: Circumstances,
  nowMs: number,
): boolean {
  // Before the simulator runs and after it has gone, only an empty frame would stand there.
  if (graphics[item]?.wantsRegion === "always") return hasCars;
  if (regions.running.some((show) => show.item === item)) return true;
  return regions.pages.some(
    (page) =>
      page.item === item && page.target === target && (page.active || nowMs - page.sinceMs < KEEPS_PLACE_MS),
  );
}

/** The stored order may lack a new graphic, or name one that is gone. */
function displayOrder(region: Region, config: Configuration): RegionItem[] {
  const items: readonly RegionItem[] = REGION_ITEMS[region];
  const stored = config.layout[region].order.filter((item): item is RegionItem =>
    items.includes(item as RegionItem),
  );
  return [...new Set([...stored, ...items])];
}

function isOn(config: Configuration, region: Region, item: RegionItem, target: Target): boolean {
  const settings =
    region === "top"
      ? config.information.items[item as InformationKind]
      : config[item as Exclude<RegionItem, InformationKind>];
  return settings.enabled && config.regions[region].items[item]?.[target] === true;
}

function isBuilt(item: string, graphics: Graphics): item is RegionItem {
  return Object.hasOwn(graphics, item);
}
