// What the pages of an output hear of its regions: which graphics show, which are covered, and who has taken the picture.

import type { RegionStateRecord, RegionStatus } from "../../../contract/feed";
import { REGIONS, type Region, type RegionItem } from "../../../contract/regions";
import { comesBeforeReplay, isByHand } from "./claims";
import { displayOrder, isOn } from "./item-settings";
import { isRoomFor, placesOf } from "./places";
import type { View } from "./regions";
import { blockingItem } from "./whole-picture";

export function regionState(view: View): RegionStateRecord {
  const statuses = REGIONS.map((region): [Region, RegionStatus] => [region, statusOf(region, view)]);
  return {
    regions: Object.fromEntries(statuses) as Record<Region, RegionStatus>,
    enabled: Object.assign({}, ...statuses.map(([, status]) => status.enabled)),
  };
}

function statusOf(region: Region, view: View): RegionStatus {
  const { target, regions, circumstances } = view;
  const { config, showings, isReplayBlank } = circumstances;
  const order = displayOrder(region, config);
  const enabled = Object.fromEntries(order.map((item) => [item, isOn(item, target, config)]));
  const empty = { status: "open" as const, visible: [], manual: [], covered: [], enabled };
  const blockedBy = region === "fullscreen" ? undefined : blockingItem(view);
  if (blockedBy) return { ...empty, status: `blocked-by-${blockedBy}` };
  const places = placesOf(region, view);
  const isBlank = regions.replayed.includes(region) && isReplayBlank;
  const visible = isBlank ? places.filter((item) => comesBeforeReplay(item, view)) : places;
  if (isBlank && visible.length === 0) return empty;
  const isCovered = (item: RegionItem) =>
    enabled[item] && showings[item] && !visible.includes(item) && !isRoomFor(item, view);
  return {
    status: "open",
    visible,
    manual: visible.filter((item) => isByHand(item, view)),
    covered: order.filter(isCovered),
    enabled,
  };
}
