// What fills the drawer of a region's page: the settings of one graphic. The cards of most graphics are built once and
// wander between their holder and the drawers, so that every control stays in the page under its own id.

import type { InformationKind, Region } from "../../../contract/regions";
import { t } from "../i18n";
import { $ } from "../page";
import { createTopConfig } from "./notice-settings";
import { itemLabel } from "./region-labels";

const extraNodesByItem = new Map<string, HTMLElement[]>();
const holder = () => $("#regionExtraTemplates");

export function cacheExtraConfigNodes(): void {
  for (const card of holder()?.querySelectorAll<HTMLElement>("[data-extra-item]") ?? []) {
    const item = card.dataset["extraItem"]!;
    extraNodesByItem.set(item, [...(extraNodesByItem.get(item) ?? []), card]);
  }
}

export function drawerContent(region: Region, item: string): HTMLElement[] {
  return region === "top" ? [createTopConfig(item as InformationKind)] : (extraNodesByItem.get(item) ?? []);
}

/** Puts a drawer's cards back before it is filled with others. */
export function parkRegionExtraNodes(drawerBody: Element | undefined): void {
  const cards = [...(drawerBody?.children ?? [])].filter((child) => child.matches("[data-extra-item]"));
  holder()?.append(...cards);
}

export const drawerTitle = (item: string): string => t("overlays.drawerTitle", { name: itemLabel(item) });
