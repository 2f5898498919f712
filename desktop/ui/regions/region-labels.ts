// What regions and their graphics are called. Graphics keep one English name, as they have on air; regions are
// translated.

import { GRAPHICS, type GraphicRow } from "../../../contract/graphics";
import { REGION_ITEMS, REGIONS, type Region } from "../../../contract/regions";

export const REGION_NAME_KEYS = Object.freeze(
  Object.fromEntries(REGIONS.map((region) => [region, `regions.name.${region}`])) as Record<Region, string>,
);

export const COMPONENT_LABELS: Readonly<Record<string, string>> = Object.freeze(
  Object.assign(
    {},
    ...Object.entries(GRAPHICS).map(([name, row]: [string, GraphicRow]) => ({
      [name]: row.label,
      ...row.kinds,
    })),
  ),
);

/** The region's items with their labels, in the order that its list takes when none is stored. */
export function regionItemLabels(region: string): Record<string, string> {
  const items: readonly string[] = Object.hasOwn(REGION_ITEMS, region) ? REGION_ITEMS[region as Region] : [];
  return Object.fromEntries(items.map((item) => [item, itemLabel(item)]));
}

export function itemLabel(item: string, labels = COMPONENT_LABELS): string {
  return Object.hasOwn(labels, item) ? labels[item]! : item;
}
