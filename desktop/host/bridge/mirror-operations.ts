// What the control panel asks of the two windows with outside pages. Refusals carry full keys of the catalogue.

import type { HostAnswer, OperationName } from "../../../contract/bridge";
import type { Configuration } from "../../../contract/configuration";
import type { MirrorKind } from "../../../contract/feed";
import { TARGETS, type Target } from "../../../contract/regions";
import { isObject } from "../../../public/js/common/is-object";
import { changeSection } from "../configuration/changes";
import type { ConfigurationStore } from "../configuration/store";
import { refuse } from "../refusal";
import { type ChatMessage, REMOVE_SAMPLES, SAMPLES_SHOWN_MS, sampleScript } from "../windows/chat-page";
import { chatCode, webPageAddress } from "../windows/mirror-requests";
import type { Mirrors } from "../windows/mirrors";
import type { Operations } from "./bridge";

export interface MirrorOperationParts {
  store: ConfigurationStore;
  mirrors: Mirrors;
  /** A browser was found that can draw outside pages. */
  hasBrowser: boolean;
  /** This desktop can show windows over the game. */
  hasWindows(): boolean;
  sampleMessages(): ChatMessage[];
}

type MirrorOperation = Extract<OperationName, `${string}${"Browser" | "Streamlabs"}${string}`>;

export function createMirrorOperations(parts: MirrorOperationParts): Pick<Operations, MirrorOperation> {
  const { store, mirrors, hasBrowser, hasWindows, sampleMessages } = parts;
  let previewEnd: NodeJS.Timeout | undefined;

  function configure<Kind extends MirrorKind>(
    kind: Kind,
    patch: unknown,
  ): HostAnswer<Pick<Configuration, Kind>> {
    if (!isObject(patch)) return refuse(`${kind}.invalidConfig`);
    const source = readSource(kind, patch);
    if (!source.ok) return source;
    const before = store.config;
    const change = changeSection(before, kind, { ...patch, ...source.fields });
    if (!change.ok) return refuse(`${kind}.invalidConfig`);
    const wanted = wantedOutputs(patch.outputs);
    const isLoaded = wanted.length > 0 && Object.keys(source.fields).length > 0;
    // Whatever can't be shown can still be switched off.
    const isNew = (target: Target) => isLoaded || !before[kind].outputs[target];
    const obstacle = wanted.some(isNew) ? whyNotShown(kind, change.config, wanted) : undefined;
    if (obstacle) return refuse(obstacle);
    // It may have changed since, or have failed, and the operator may have gone on to another page: the window opens anew.
    if (isLoaded) mirrors[kind].close();
    store.change(() => change);
    return { ok: true, [kind]: store.config[kind] } as HostAnswer<Pick<Configuration, Kind>>;
  }

  function whyNotShown(
    kind: MirrorKind,
    config: Configuration,
    wanted: readonly Target[],
  ): string | undefined {
    if (!sourceOf(config, kind))
      return kind === "browser" ? "browser.urlRequired" : "streamlabs.codeRequired";
    if (!hasBrowser) return "mirror.browserNeeded";
    const isForGameAlone = !wanted.includes("obs") && !store.config[kind].outputs.game;
    return isForGameAlone && !hasWindows() ? "mirror.windowsNeeded" : undefined;
  }

  function place(kind: MirrorKind, posX: unknown, posY: unknown): HostAnswer {
    const answer = store.change((config) => changeSection(config, kind, { posX, posY }));
    return answer.ok ? answer : refuse(`${kind}.invalidConfig`);
  }

  function reload(kind: MirrorKind): HostAnswer {
    const fault = whyClosed(kind);
    if (fault) return refuse(fault);
    mirrors[kind].reload();
    return { ok: true };
  }

  function startMoving(kind: MirrorKind): HostAnswer {
    if (!sourceOf(store.config, kind)) return refuse(`${kind}.notOpen`);
    if (!store.config[kind].outputs.game) return refuse(`${kind}.moveNeedsGame`);
    if (!hasWindows()) return refuse("mirror.windowsNeeded");
    mirrors[kind].useMouse("movesWindow");
    return { ok: true };
  }

  function finishMoving(kind: MirrorKind): HostAnswer {
    const { mouse, bounds } = mirrors[kind];
    if (mouse !== "movesWindow" || !bounds) return { ok: true };
    // The other way round the window would jump back for a moment.
    const answer = place(kind, bounds.x, bounds.y);
    mirrors[kind].useMouse(undefined);
    return answer;
  }

  function whyClosed(kind: MirrorKind): string | undefined {
    if (!sourceOf(store.config, kind)) return `${kind}.notOpen`;
    return isOn(store.config, kind) ? undefined : `${kind}.activateFirst`;
  }

  function interact(on: unknown): HostAnswer {
    if (on === true) {
      if (!store.config.browser.url) return refuse("browser.notOpen");
      if (!store.config.browser.outputs.game) return refuse("browser.interactNeedsGame");
      if (!hasWindows()) return refuse("mirror.windowsNeeded");
    }
    mirrors.browser.useMouse(on === true ? "usesPage" : undefined);
    return { ok: true };
  }

  async function previewChat(): Promise<HostAnswer> {
    if (!store.config.streamlabs.code) return refuse("streamlabs.previewNeedsCode");
    if (!isOn(store.config, "streamlabs")) return refuse("streamlabs.previewNeedsOutput");
    const chat = mirrors.streamlabs;
    try {
      const page = await chat.loadedPage();
      await page.run(REMOVE_SAMPLES);
      await page.run(sampleScript(sampleMessages()));
      chat.setPreview(true);
      clearTimeout(previewEnd);
      previewEnd = setTimeout(() => {
        chat.setPreview(false);
        page.run(REMOVE_SAMPLES).catch(() => {});
      }, SAMPLES_SHOWN_MS);
      return { ok: true };
    } catch {
      return refuse(chat.status.code ?? "streamlabs.previewFailed");
    }
  }

  return {
    getBrowserStatus: () => mirrors.browser.status,
    setBrowserConfig: (patch) => configure("browser", patch),
    setBrowserPosition: (x, y) => place("browser", x, y),
    reloadBrowser: () => reload("browser"),
    setBrowserInteractive: interact,
    enterBrowserDragMode: () => startMoving("browser"),
    finishBrowserDragMode: () => finishMoving("browser"),
    getStreamlabsStatus: () => mirrors.streamlabs.status,
    setStreamlabsConfig: (patch) => configure("streamlabs", patch),
    setStreamlabsPosition: (x, y) => place("streamlabs", x, y),
    reloadStreamlabs: () => reload("streamlabs"),
    showStreamlabsPreview: previewChat,
    enterStreamlabsDragMode: () => startMoving("streamlabs"),
    finishStreamlabsDragMode: () => finishMoving("streamlabs"),
  };
}

/** The web page or the chat that the patch names, as it is to be stored. */
function readSource(
  kind: MirrorKind,
  patch: Record<string, unknown>,
): HostAnswer<{ fields: { url?: string; code?: string } }> {
  if (kind === "browser" && typeof patch.url === "string") {
    const page = webPageAddress(patch.url);
    return page.ok ? { ok: true, fields: { url: page.url } } : page;
  }
  if (kind === "streamlabs" && typeof patch.code === "string") {
    const chat = chatCode(patch.code);
    return chat.ok ? { ok: true, fields: { code: chat.code } } : chat;
  }
  return { ok: true, fields: {} };
}

const wantedOutputs = (outputs: unknown): Target[] =>
  TARGETS.filter((target) => isObject(outputs) && outputs[target] === true);

const isOn = (config: Configuration, kind: MirrorKind) =>
  config[kind].outputs.game || config[kind].outputs.obs;

/** What the window is to show, as the operator typed it. */
const sourceOf = (config: Configuration, kind: MirrorKind) =>
  kind === "browser" ? config.browser.url : config.streamlabs.code;
