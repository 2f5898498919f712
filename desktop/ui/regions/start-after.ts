// The lists in which the operator chooses after which graphic a sequence starts.

import { BLOCKING_ITEMS, REGIONS } from "../../../contract/regions";
import { canBeFollowed, isOfferedTo } from "../../followers";
import { element } from "../dom";
import { t } from "../i18n";
import { $, i18nElement } from "../page";
import { itemLabel, regionItemLabels } from "./region-labels";
import { capitalized } from "./region-markup";

export function buildStartAfterSelects(): void {
  for (const sequence of BLOCKING_ITEMS) {
    $(`#select${capitalized(sequence)}StartAfter`)?.replaceChildren(
      i18nElement("option", { value: "" }, "overlays.common.noOverlay"),
      ...REGIONS.map((region) => {
        const items = Object.keys(regionItemLabels(region)).filter(canBeFollowed);
        // Settings from elsewhere may have chosen what is not offered here: it is in the list until another one is chosen.
        // Whoever types the first letters of a name would find one that is only hidden.
        const hiding = (isOffered: boolean) => (isOffered ? {} : { hidden: "", disabled: "" });
        const isOffered = (item: string) => isOfferedTo(sequence, item);
        const name = `regions.name.${region}`;
        return element(
          "optgroup",
          {
            attributes: { label: t(name), ...hiding(items.some(isOffered)) },
            dataset: { i18nAttr: `label:${name}` },
          },
          items.map((item) =>
            element("option", { value: item, text: itemLabel(item), attributes: hiding(isOffered(item)) }),
          ),
        );
      }),
    );
  }
}
