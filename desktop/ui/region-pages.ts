// Each region's page shows the settings of the graphics that live there.

import { REGION_ITEMS, REGIONS } from "../../contract/regions";
import { element } from "./dom";
import { pageId } from "./navigation";
import { $, i18nElement } from "./page";

export function fillRegionPages(cards: Element): void {
  for (const region of REGIONS) {
    const items: readonly string[] = REGION_ITEMS[region];
    $(`#${pageId(region)}`)?.append(
      element("header", { className: "panel__header" }, [
        i18nElement("h1", { className: "panel__title" }, `regions.name.${region}`),
      ]),
      element("div", { className: "panel__body region-cards" }, [
        ...[...cards.querySelectorAll<HTMLElement>("[data-extra-item]")].filter((card) =>
          items.includes(card.dataset["extraItem"] ?? ""),
        ),
      ]),
    );
  }
}
