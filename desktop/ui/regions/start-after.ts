// The lists in which the operator chooses after which graphic a sequence starts.

import { BLOCKING_ITEMS, type BlockingItem, type Region } from "../../../contract/regions";
import { element } from "../dom";
import { t } from "../i18n";
import { $, i18nElement } from "../page";
import { regionItemLabels } from "./region-labels";
import { capitalized } from "./region-markup";

/** Never one that follows the sequence itself, or the two would wait for each other. */
const START_AFTER_SOURCES: Record<BlockingItem, { regions: readonly Region[]; without: readonly string[] }> =
  {
    podium: {
      regions: ["fullscreen", "left", "top", "right", "bottom", "trackmap", "extra"],
      without: ["podium", "replay"],
    },
    championship: {
      regions: ["fullscreen", "top", "right", "bottom"],
      without: ["podium", "championship", "pointsbyround", "raceresults", "replay"],
    },
    pointsbyround: {
      regions: ["fullscreen", "top", "right", "bottom"],
      without: ["podium", "pointsbyround", "raceresults", "replay"],
    },
    raceresults: {
      regions: ["fullscreen", "top", "right", "bottom"],
      without: ["podium", "raceresults", "replay"],
    },
    intro: {
      regions: ["top", "right", "bottom"],
      without: ["podium", "championship", "pointsbyround", "raceresults", "intro", "replay"],
    },
  };

export function buildStartAfterSelects(): void {
  for (const sequence of BLOCKING_ITEMS) {
    const { regions, without } = START_AFTER_SOURCES[sequence];
    $(`#select${capitalized(sequence)}StartAfter`)?.replaceChildren(
      i18nElement("option", { value: "" }, "overlays.common.noOverlay"),
      ...regions.flatMap((region) => {
        const options = Object.entries(regionItemLabels(region))
          .filter(([item]) => !without.includes(item))
          .map(([item, label]) => element("option", { value: item, text: label }));
        const name = `regions.name.${region}`;
        const group = { attributes: { label: t(name) }, dataset: { i18nAttr: `label:${name}` } };
        return options.length > 0 ? [element("optgroup", group, options)] : [];
      }),
    );
  }
}
