// What regions and their graphics are called. Graphics keep one English name, as they have on air; regions are
// translated.

import type { GraphicName } from "../../../contract/graphics";
import { type InformationKind, REGION_ITEMS, REGIONS, type Region } from "../../../contract/regions";

export const REGION_NAME_KEYS = Object.freeze(
  Object.fromEntries(REGIONS.map((region) => [region, `regions.name.${region}`])) as Record<Region, string>,
);

/** In the order in which the operator reads them. */
export const LISTED_REGIONS: readonly Region[] = [
  "fullscreen",
  "left",
  "top",
  "right",
  "bottom",
  "trackmap",
  "trackmap3d",
  "extra",
];

const LABELS: Record<GraphicName | InformationKind, string> = {
  relative: "Relative",
  championship: "Championship",
  pointsbyround: "Points by Round",
  raceresults: "Race Results",
  podium: "Podium",
  replay: "Replay",
  intro: "Intro",
  standings: "Standings",
  penalty: "Penalty",
  fastestLap: "Fastest Lap",
  offTrack: "Incidents",
  drsEnable: "DRS Enabled",
  lapsToGo: "Laps to Go",
  newRaceLeader: "New Race Leader",
  pitstop: "Pit Stop",
  corner: "Corner",
  racewinner: "Race Winner",
  poleposition: "Pole Position",
  last4laps: "Last 4 Laps",
  livepoints: "Live Points",
  trackmap: "Track Map",
  trackmap3d: "Track Map 3D",
  nametag: "Name Tag",
  laptiming: "Lap Timing",
  information: "Information",
};
export const COMPONENT_LABELS: Readonly<Record<string, string>> = Object.freeze(LABELS);

/** The region's items with their labels, in the order that its list takes when none is stored. */
export function regionItemLabels(region: string): Record<string, string> {
  const items: readonly string[] = Object.hasOwn(REGION_ITEMS, region) ? REGION_ITEMS[region as Region] : [];
  return Object.fromEntries(items.map((item) => [item, itemLabel(item)]));
}

export function itemLabel(item: string, labels = COMPONENT_LABELS): string {
  return Object.hasOwn(labels, item) ? labels[item]! : item;
}
