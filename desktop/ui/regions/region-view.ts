// Builds and runs the eight region pages. It shows what it is handed and reports what the operator does; it never talks
// to the host itself.

import type { DisplayInfo } from "../../../contract/bridge";
import {
  type Configuration,
  REGION_BOUNDS,
  type RegionSettings as StoredRegion,
} from "../../../contract/configuration";
import {
  FULLSCREEN_ASPECTS,
  type FullscreenAspect,
  REGIONS,
  type Region,
  TARGETS,
  type Target,
  TRACKMAP3D_SIZES,
} from "../../../contract/regions";
import { relativeBoxSize } from "../../../public/js/relative/model";
import type { TextValues, Translate } from "../../i18n/translator";
import {
  clamp,
  DEFAULT_DISPLAY,
  displayBounds,
  fillsDisplay,
  fullscreenAspect,
  normalizeAlignment,
  normalizePoint,
  resolveDisplay,
  type Size,
} from "../../region-geometry";
import { element } from "../dom";
import { isTog, setTog } from "../toggle";
import { createMonitorPreview, keepPosition, type MonitorState, type PartialRegion } from "./monitor-preview";
import { withinLimits } from "./region-drag";
import { COMPONENT_LABELS, itemLabel, REGION_NAME_KEYS } from "./region-labels";
import {
  type Bind,
  capitalized,
  createRegionPage,
  type Phrase,
  PRESENTATIONS,
  type Presentation,
  type RegionPageRefs,
  sliderName,
  type Wording,
} from "./region-markup";

export interface PresentationChange {
  region: Region;
  target: Target;
  property: Presentation;
  value: number;
}

export interface RegionCallbacks {
  onPlaybackChange?(change: { region: Region; enabled: boolean }): void;
  onClassFilterCommit?(change: { region: Region; classFilter: StoredRegion["classFilter"] }): void;
  onDisplayChange?(change: { region: Region; displayId: string; displayKey: string }): void;
  /** Every step of a moving slider; the commit follows when it is let go. */
  onPresentationChange?(change: PresentationChange): void;
  onPresentationCommit?(change: PresentationChange): void;
  onPositionCommit?(change: { region: Region; position: Partial<StoredRegion["position"]> }): void;
  onViewportCommit?(change: { region: Region; viewport: Partial<StoredRegion["viewport"]> }): void;
  onCopyUrl?(copy: { region: Region; url: string }): void;
  onConfigClose?(drawer: { region: Region; key: string | null }): void;
}

export interface RegionControllerOptions {
  document?: Document;
  callbacks?: RegionCallbacks;
  labels?: Readonly<Record<string, string>>;
  translate?: Translate;
}

interface RegionPageState extends MonitorState {
  shell: HTMLElement;
  refs: RegionPageRefs;
}

/** What the host tells about the regions beside their settings, as far as it has answered. */
interface Runtime {
  playback?: Partial<Record<string, boolean>>;
  urls?: Partial<Record<Region, string>>;
}

export type RegionController = ReturnType<typeof createController>;

export function createController(options: RegionControllerOptions = {}) {
  const { callbacks = {}, translate = (key: string) => key } = options;
  const page = options.document ?? globalThis.document;
  if (typeof page?.createElement !== "function")
    throw new TypeError("The region pages need a document to be built in");
  const labels = { ...COMPONENT_LABELS, ...options.labels };

  const pages = new Map<Region, RegionPageState>();
  let bindings: { worded: HTMLElement; wording: Wording }[] = [];
  let chosenSizes: Partial<Record<Region, Size>> = {};

  const nameOf = (region: Region) => translate(REGION_NAME_KEYS[region]);
  const preview = createMonitorPreview({
    nameOf,
    frameLabel: (region) => translate("regions.frameAria", { region: nameOf(region) }),
    chosenSize: (region) => chosenSizes[region] ?? null,
    onPlace: (region, position) => callbacks.onPositionCommit?.({ region, position }),
  });

  const bind: Bind = (worded, wording) => {
    bindings.push({ worded, wording });
    applyWording(worded, wording);
    return worded;
  };

  function applyWording(worded: HTMLElement, { text, attrs = {} }: Wording): void {
    if (text) worded.textContent = phrase(text);
    for (const [name, value] of Object.entries(attrs)) worded.setAttribute(name, phrase(value));
  }

  function phrase(wanted: Phrase): string {
    if (typeof wanted === "string") return translate(wanted);
    const [key, values] = wanted;
    return translate(key, typeof values === "function" ? values() : values);
  }

  function build(): RegionController {
    pages.clear();
    bindings = [];
    for (const region of REGIONS) pages.set(region, buildPage(region));
    return controller;
  }

  function buildPage(region: Region): RegionPageState {
    const shell = page.getElementById(`page${capitalized(region)}`);
    if (!shell) throw new TypeError(`The page has no place for the region "${region}"`);
    const { children, refs } = createRegionPage(region, bind, (): TextValues => ({ region: nameOf(region) }));
    refs.drawerTitle.textContent = translate("regions.drawer.title");
    refs.copyButton.textContent = translate("common.copy");
    shell.replaceChildren(...children);
    const state: RegionPageState = {
      region,
      shell,
      config: {},
      regions: {},
      displays: [],
      selectedDisplay: DEFAULT_DISPLAY,
      frames: {},
      drag: null,
      refs,
    };
    follow(state);
    return state;
  }

  function hydrate(
    config: Partial<Configuration> = {},
    displays: DisplayInfo[] = [],
    runtime: Runtime = {},
  ): RegionController {
    if (pages.size === 0) build();
    const format = config.trackmap3d?.format;
    chosenSizes = {
      trackmap3d: TRACKMAP3D_SIZES[format && Object.hasOwn(TRACKMAP3D_SIZES, format) ? format : "column"],
      ...(config.relative && { extra: relativeBoxSize(config.relative) }),
    };
    for (const state of pages.values()) {
      const { region, refs } = state;
      state.regions = { ...config.regions };
      state.config = { ...state.regions[region] };
      state.displays = Array.isArray(displays) ? [...displays] : [];
      setTog(refs.playback, runtime.playback?.[region] === true);
      if (refs.classFilterSelect)
        refs.classFilterSelect.value = state.config.classFilter === "playerClass" ? "playerClass" : "all";
      drawDisplayChoice(state);
      markAlignment(state);
      drawFormat(state);
      preview.draw(state);
      for (const target of TARGETS) {
        for (const property of PRESENTATIONS) {
          const stored = Number(state.config[property]?.[target] ?? Number.NaN);
          showSlider(state, target, property, Number.isFinite(stored) ? stored : 100);
        }
      }
      refs.obsUrl.textContent = runtime.urls?.[region] ?? "";
    }
    return controller;
  }

  function drawDisplayChoice(state: RegionPageState): void {
    const { refs, config } = state;
    const displays = state.displays.length > 0 ? state.displays : [DEFAULT_DISPLAY];
    state.selectedDisplay = resolveDisplay(displays, config.displayId, config.displayKey);
    refs.displaySelect.replaceChildren(
      ...displays.map((display, index) =>
        element("option", { value: display.id, text: displayLabel(display, index) }),
      ),
    );
    refs.displaySelect.value = String(state.selectedDisplay.id);
    refs.displayField.hidden = displays.length <= 1;
    const { width, height } = displayBounds(state.selectedDisplay);
    refs.displaySummary.textContent = `${width}×${height}`;
    refs.monitorCanvas.style.setProperty("--monitor-ratio", String(width / height));
    refs.monitorCanvas.dataset["displayId"] = String(state.selectedDisplay.id);
  }

  function displayLabel(display: DisplayInfo, index: number): string {
    const name =
      display === DEFAULT_DISPLAY
        ? translate("regions.display.primaryMonitor")
        : display.label || translate("regions.display.numbered", { number: index + 1 });
    const { width, height } = displayBounds(display);
    const key = display.primary === true ? "regions.display.optionPrimary" : "regions.display.option";
    return translate(key, { name, width, height });
  }

  function markAlignment({ config, refs }: RegionPageState): void {
    const { alignX, alignY } = normalizeAlignment(config.position);
    for (const button of refs.alignmentButtons) {
      const isChosen = button.dataset["alignX"] === alignX && button.dataset["alignY"] === alignY;
      button.classList.toggle("active", isChosen);
      button.setAttribute("aria-checked", String(isChosen));
      // One stop for the Tab key; the arrow keys lead on from there.
      button.tabIndex = isChosen ? 0 : -1;
    }
  }

  function drawFormat({ config, region, refs }: RegionPageState): void {
    if (region !== "fullscreen") return;
    const isFullscreen = fillsDisplay(region, config);
    const aspect = fullscreenAspect(config);
    setTog(refs.fullscreenToggle!, isFullscreen);
    refs.fullscreenAspect!.value = aspect;
    refs.fullscreenResolution!.textContent = translate("regions.format.resolution", {
      ...FULLSCREEN_ASPECTS[aspect],
    });
    refs.monitorCanvas.classList.toggle("region-monitor-canvas--fullscreen", isFullscreen);
    for (const button of refs.alignmentButtons) button.disabled = isFullscreen;
  }

  function showSlider(state: RegionPageState, target: Target, property: Presentation, shown: number): void {
    const { input, value } = state.refs.sliders[sliderName(target, property)];
    input.value = String(shown);
    value.textContent = `${shown}%`;
  }

  /** Takes a change into the page's own copy, so that the picture follows before the host has answered. */
  function keep(state: RegionPageState, changes: PartialRegion): void {
    state.config = { ...state.config, ...changes };
    state.regions = { ...state.regions, [state.region]: state.config };
  }

  function follow(state: RegionPageState): void {
    const { region, refs } = state;
    refs.playback.addEventListener("click", () => {
      const enabled = !isTog(refs.playback);
      setTog(refs.playback, enabled);
      callbacks.onPlaybackChange?.({ region, enabled });
    });
    refs.displaySelect.addEventListener("change", () => {
      const { id, key } = resolveDisplay(state.displays, refs.displaySelect.value);
      const chosen = { displayId: String(id), displayKey: String(key ?? "") };
      keep(state, chosen);
      drawDisplayChoice(state);
      preview.draw(state);
      callbacks.onDisplayChange?.({ region, ...chosen });
    });
    followAlignment(state);
    refs.classFilterSelect?.addEventListener("change", () => {
      const classFilter = refs.classFilterSelect!.value === "playerClass" ? "playerClass" : "all";
      keep(state, { classFilter });
      callbacks.onClassFilterCommit?.({ region, classFilter });
    });
    refs.fullscreenToggle?.addEventListener("click", () =>
      changeViewport(state, { useFullscreen: !isTog(refs.fullscreenToggle!) }),
    );
    refs.fullscreenAspect?.addEventListener("change", () =>
      changeViewport(state, { aspect: refs.fullscreenAspect!.value as FullscreenAspect }),
    );
    for (const target of TARGETS) {
      for (const property of PRESENTATIONS) followSlider(state, target, property);
    }
    refs.copyButton.addEventListener("click", () =>
      callbacks.onCopyUrl?.({ region, url: refs.obsUrl.textContent ?? "" }),
    );
    refs.drawerClose.addEventListener("click", () => closeDrawer(region, true));
    refs.drawer.addEventListener("keydown", (event) => {
      // A field that takes any key as a shortcut takes this one too.
      if (event.key === "Escape" && !event.defaultPrevented) closeDrawer(region, true);
    });
  }

  function followAlignment(state: RegionPageState): void {
    const { region, refs } = state;
    for (const [index, button] of refs.alignmentButtons.entries()) {
      button.addEventListener("click", () => {
        const alignment = normalizeAlignment(button.dataset);
        // The region moves around its anchor, and would leave the monitor where the anchor lies at an edge.
        const anchor = withinLimits(
          normalizePoint(state.config.position),
          preview.limitsOf(state, alignment),
        );
        keepPosition(state, { ...anchor, ...alignment });
        markAlignment(state);
        preview.draw(state);
        callbacks.onPositionCommit?.({ region, position: { ...state.config.position } });
      });
      button.addEventListener("keydown", (event) => {
        const next = refs.alignmentButtons[neighbour(index, event.key)];
        if (!next) return;
        event.preventDefault();
        next.focus();
        next.click();
      });
    }
  }

  function changeViewport(state: RegionPageState, changes: Partial<StoredRegion["viewport"]>): void {
    const viewport = { ...state.config.viewport, ...changes } as StoredRegion["viewport"];
    keep(state, { viewport });
    drawFormat(state);
    preview.draw(state);
    callbacks.onViewportCommit?.({ region: state.region, viewport: { ...viewport } });
  }

  function followSlider(state: RegionPageState, target: Target, property: Presentation): void {
    const { region, refs } = state;
    const { input } = refs.sliders[sliderName(target, property)];
    const [min, max] = REGION_BOUNDS[property];
    const change = () => ({ region, target, property, value: clamp(input.value, min, max) });
    input.addEventListener("input", () => {
      const { value } = change();
      showSlider(state, target, property, value);
      keep(state, { [property]: { ...state.config[property], [target]: value } });
      if (target === "game" && property === "scale") preview.draw(state);
      callbacks.onPresentationChange?.(change());
    });
    input.addEventListener("change", () => callbacks.onPresentationCommit?.(change()));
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

  function relabel(): RegionController {
    for (const { worded, wording } of bindings) applyWording(worded, wording);
    for (const state of pages.values()) {
      drawDisplayChoice(state);
      drawFormat(state);
      preview.draw(state);
      if (state.refs.drawer.hidden) state.refs.drawerTitle.textContent = translate("regions.drawer.title");
    }
    return controller;
  }

  const controller = Object.freeze({ build, hydrate, refs, openDrawer, closeDrawer, relabel });
  return controller;
}

/** The place in the grid of nine that an arrow key leads to; none beyond its edges. */
function neighbour(index: number, key: string): number {
  const column = index % 3;
  if (key === "ArrowLeft" && column > 0) return index - 1;
  if (key === "ArrowRight" && column < 2) return index + 1;
  if (key === "ArrowUp") return index - 3;
  return key === "ArrowDown" ? index + 3 : -1;
}
