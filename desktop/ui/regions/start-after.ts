// The lists in which the operator chooses after which graphic a sequence starts.

import { BLOCKING_ITEMS } from "../../../contract/regions";
import { isOfferedTo } from "../../followers";
import { element } from "../dom";
import { t } from "../i18n";
import { $, i18nElement } from "../page";
import { LISTED_REGIONS, regionItemLabels } from "./region-labels";
import { capitalized } from "./region-markup";

export function buildStartAfterSelects(): void {
  for (const sequence of BLOCKING_ITEMS) {
    const groups = LISTED_REGIONS.flatMap((region) => {
      const offered = Object.entries(regionItemLabels(region)).filter(([item]) =>
        isOfferedTo(sequence, item),
      );
      const name = `regions.name.${region}`;
      return offered.length === 0
        ? []
        : element(
            "optgroup",
            { attributes: { label: t(name) }, dataset: { i18nAttr: `label:${name}` } },
            offered.map(([item, label]) => element("option", { value: item, text: label })),
          );
    });
    $(`#select${capitalized(sequence)}StartAfter`)?.replaceChildren(
      i18nElement("option", { value: "" }, "overlays.common.noOverlay"),
      ...groups,
    );
  }
}
