// The lists in which the operator chooses after which graphic a sequence starts.

import { BLOCKING_ITEMS, REGIONS, type RegionItem } from "../../../contract/regions";
import { element } from "../dom";
import { t } from "../i18n";
import { $, i18nElement } from "../page";
import { canFollow } from "./followers";
import { regionItemLabels } from "./region-labels";
import { capitalized } from "./region-markup";

export function buildStartAfterSelects(): void {
  for (const sequence of BLOCKING_ITEMS) {
    $(`#select${capitalized(sequence)}StartAfter`)?.replaceChildren(
      i18nElement("option", { value: "" }, "overlays.common.noOverlay"),
      ...REGIONS.flatMap((region) => {
        const options = Object.entries(regionItemLabels(region))
          .filter(([item]) => canFollow(sequence, item as RegionItem))
          .map(([item, label]) => element("option", { value: item, text: label }));
        const name = `regions.name.${region}`;
        const group = { attributes: { label: t(name) }, dataset: { i18nAttr: `label:${name}` } };
        return options.length > 0 ? [element("optgroup", group, options)] : [];
      }),
    );
  }
}
