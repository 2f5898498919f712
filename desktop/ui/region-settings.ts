// Everything about the output regions under one name: their tables, where they stand on a monitor, and the pages that
// set them up. It loads without a window too.

import {
  FULLSCREEN_ASPECTS,
  REGION_CLASS_FILTER_GROUPS,
  REGION_COMPONENTS,
  REGION_ITEMS,
  REGION_PREVIEW_DIMENSIONS,
  REGIONS,
} from "../../contract/regions";
import type { Translate } from "../i18n/translator";
import {
  alignmentTransform,
  clamp,
  clampUnit,
  displayBounds,
  dragAxisLimits,
  groupFrameMetrics,
  normalizeAlignment,
  normalizePoint,
  resolveDisplay,
} from "../region-geometry";
import { createDragSession, dragPoint, pointerPoint } from "./regions/region-drag";
import { COMPONENT_LABELS, REGION_NAME_KEYS, regionItemLabels } from "./regions/region-labels";
import { createController, type RegionControllerOptions } from "./regions/region-view";

/** The page's window, or the global object where there is none. */
interface Root {
  document?: Document;
  t?: Translate;
}

export function createRegionSettingsModule(root: Root = globalThis as Root) {
  return Object.freeze({
    REGIONS,
    REGION_NAME_KEYS,
    REGION_PREVIEW_DIMENSIONS,
    FULLSCREEN_ASPECTS,
    REGION_COMPONENTS,
    REGION_ITEMS,
    COMPONENT_LABELS,
    REGION_CLASS_FILTER_GROUPS,
    regionItemLabels,
    clamp,
    clampUnit,
    normalizePoint,
    normalizeAlignment,
    alignmentTransform,
    displayBounds,
    resolveDisplay,
    groupFrameMetrics,
    pointerPoint,
    createDragSession,
    dragPoint,
    dragAxisLimits,
    createController: (options: RegionControllerOptions = {}) =>
      createController({ document: root.document, translate: root.t, ...options }),
  });
}

export const RegionSettings = createRegionSettingsModule();
