// The eight region pages as one: it builds them, hands them what the host has told, and opens an item's settings on them. It
// reports what the operator does, and never talks to the host itself.

import type { DisplayInfo } from "../../../contract/bridge";
import type { Configuration } from "../../../contract/configuration";
import { REGIONS, type Region } from "../../../contract/regions";
import type { Translate } from "../../i18n/translator";
import { regionSize } from "../../region-geometry";
import { createMonitorPreview } from "./monitor-preview";
import { type ControlCallbacks, createRegionControls, type RegionControls } from "./region-controls";
import { COMPONENT_LABELS, itemLabel, REGION_NAME_KEYS } from "./region-labels";
import { capitalized, createRegionPage, type RegionPageRefs } from "./region-markup";
import { createWordings } from "./region-wording";

interface RegionCallbacks extends ControlCallbacks {
  onConfigClose?(drawer: { region: Region; key: string | null }): void;
}

export interface RegionControllerOptions {
  document?: Document;
  callbacks?: RegionCallbacks;
  labels?: Readonly<Record<string, string>>;
  translate?: Translate;
}

interface RegionPage {
  refs: RegionPageRefs;
  controls: RegionControls;
}

/** What the host tells about the regions beside their settings, as far as it has answered. */
interface Runtime {
  playback?: Partial<Record<string, boolean>>;
  urls?: Partial<Record<Region, string>>;
}

type RegionController = ReturnType<typeof createController>;

export function createController(options: RegionControllerOptions = {}) {
  const { callbacks = {}, translate = (key: string) => key } = options;
  const panelPage = options.document ?? globalThis.document;
  if (typeof panelPage?.createElement !== "function")
    throw new TypeError("The region pages need a document to be built in");
  const labels = { ...COMPONENT_LABELS, ...options.labels };

  const pages = new Map<Region, RegionPage>();
  const wordings = createWordings(translate);
  let shownConfig: Partial<Configuration> = {};

  const nameOf = (region: Region) => translate(REGION_NAME_KEYS[region]);
  const preview = createMonitorPreview({
    nameOf,
    frameLabel: (region) => translate("regions.frameAria", { region: nameOf(region) }),
    sizeOf: (region) => regionSize(shownConfig, region),
    onPlace: (region, position) => callbacks.onPositionCommit?.({ region, position }),
  });

  function build(): RegionController {
    pages.clear();
    wordings.clear();
    for (const region of REGIONS) pages.set(region, buildPage(region));
    return controller;
  }

  function buildPage(region: Region): RegionPage {
    const shell = panelPage.getElementById(`page${capitalized(region)}`);
    if (!shell) throw new TypeError(`The page has no place for the region "${region}"`);
    const { children, refs } = createRegionPage(region, wordings.bind, () => ({ region: nameOf(region) }));
    refs.drawerTitle.textContent = translate("regions.drawer.title");
    refs.copyButton.textContent = translate("common.copy");
    shell.replaceChildren(...children);
    followDrawer(region, refs);
    return { refs, controls: createRegionControls(region, refs, { preview, translate, callbacks }) };
  }

  function hydrate(
    config: Partial<Configuration> = {},
    displays: DisplayInfo[] = [],
    runtime: Runtime = {},
  ): RegionController {
    if (pages.size === 0) build();
    shownConfig = config;
    for (const [region, { controls }] of pages) {
      controls.show({
        regions: { ...config.regions },
        displays: Array.isArray(displays) ? [...displays] : [],
        isPlaybackOn: runtime.playback?.[region] === true,
        url: runtime.urls?.[region] ?? "",
      });
    }
    return controller;
  }

  function relabel(): RegionController {
    wordings.renew();
    for (const { refs, controls } of pages.values()) {
      controls.relabel();
      // An open one is named after the item whose settings it holds.
      if (refs.drawer.hidden) refs.drawerTitle.textContent = translate("regions.drawer.title");
    }
    return controller;
  }

  function refs(region: string): RegionPageRefs | null {
    return pages.get(region as Region)?.refs ?? null;
  }

  function openDrawer(
    region: Region,
    key: string,
    { title, content }: { title?: string; content?: readonly Node[] | Node | string | null } = {},
  ): HTMLElement {
    const found = refs(region);
    if (!found) throw new RangeError(`The region "${region}" has no page`);
    found.drawer.dataset["key"] = String(key);
    found.drawerTitle.textContent = title || itemLabel(key, labels);
    found.drawerBody.replaceChildren(...(Array.isArray(content) ? content : [content ?? ""]));
    found.drawer.hidden = false;
    return found.drawer;
  }

  /** The content stays where it is: whoever handed it out takes it back. */
  function closeDrawer(region: Region, notify = false): boolean {
    const drawer = refs(region)?.drawer;
    if (!drawer) return false;
    const key = drawer.dataset["key"] ?? null;
    drawer.hidden = true;
    delete drawer.dataset["key"];
    if (notify) callbacks.onConfigClose?.({ region, key });
    return true;
  }

  function followDrawer(region: Region, { drawer, drawerClose }: RegionPageRefs): void {
    drawerClose.addEventListener("click", () => closeDrawer(region, true));
    drawer.addEventListener("keydown", (event) => {
      // A field that takes any key as a shortcut takes this one too.
      if (event.key === "Escape" && !event.defaultPrevented) closeDrawer(region, true);
    });
  }

  const controller = Object.freeze({ build, hydrate, refs, openDrawer, closeDrawer, relabel });
  return controller;
}
