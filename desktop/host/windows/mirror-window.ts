// One of the two windows that show an outside page over the game and in the stream: where it stands, what it shows, and
// what the operator is doing with it.

import type { DisplayInfo, MirrorState, MirrorStatus } from "../../../contract/bridge";
import type { Outputs } from "../../../contract/configuration";
import type { MirrorInput, MirrorKind, MirrorSettings, MouseUse } from "../../../contract/feed";
import type { Target } from "../../../contract/regions";
import { onSomeDisplay } from "./displays";
import { type KeptPage, keepPage, type PageToShow } from "./outside/kept-page";
import type { OutsideBrowser } from "./outside/outside-browser";
import type { OutsidePage, PageSize } from "./outside/outside-page";
import type { Bounds } from "./windows";

/** The settings that both windows have. */
export interface MirrorConfig {
  outputs: Outputs;
  scale: number;
  opacity: number;
  obsScale: number;
  obsOpacity: number;
  width: number;
  height: number;
  posX: number;
  posY: number;
}

export interface MirrorWindow {
  readonly status: MirrorStatus;
  /** Where it stands over the game, if it shows there. */
  readonly bounds: Bounds | undefined;
  readonly mouse: MouseUse | undefined;
  /** Takes up changed settings. Without a page to show it closes. */
  update(config: MirrorConfig, show: PageToShow | undefined): void;
  settingsFor(target: Target): MirrorSettings;
  /** Somebody looks at its pictures, or nobody does. */
  watch(isWatched: boolean): void;
  reload(): void;
  useMouse(use: MouseUse | undefined): void;
  input(input: MirrorInput): void;
  loadedPage(): Promise<OutsidePage>;
  setPreview(on: boolean): void;
  close(): void;
}

export interface MirrorWindowParts {
  kind: MirrorKind;
  browser: OutsideBrowser;
  config: MirrorConfig;
  displays(): readonly DisplayInfo[];
  onChange(): void;
  onPicture(picture: Buffer): void;
}

/** Below this the page would be thousands of pixels wide, and nobody could read it. */
const SMALLEST_SCALE = 25;
/** Pixels of the picture for each of the page's, also while neither game nor stream shows it: it has to be some size. */
const LEAST_SHARPNESS = 0.25;
const MOUSE_STATES: Record<MouseUse, MirrorState> = { usesPage: "interactive", movesWindow: "moving" };

export function createMirrorWindow(parts: MirrorWindowParts): MirrorWindow {
  const { kind, browser, displays, onChange, onPicture } = parts;
  let { config } = parts;
  let kept: KeptPage | undefined;
  let address = "";
  let isWatched = false;
  let isPreviewing = false;
  let mouse: MouseUse | undefined;
  let dragged = { x: 0, y: 0 };

  const gameScale = () => Math.max(config.scale, SMALLEST_SCALE);

  function pageSize(): PageSize {
    const { width, height, outputs, obsScale } = config;
    const scale = gameScale() / 100;
    // The stream may show the page larger than the game does.
    const sharpness = Math.max(outputs.game ? scale : 0, outputs.obs ? obsScale / 100 : 0, LEAST_SHARPNESS);
    return { width: Math.round(width / scale), height: Math.round(height / scale), sharpness };
  }

  function close(): void {
    kept?.close();
    kept = undefined;
    address = "";
    mouse = undefined;
    isPreviewing = false;
  }

  return {
    get status(): MirrorStatus {
      if (!kept) return { state: "hidden" };
      const { state, fault } = kept;
      const inUse = mouse && { mouse };
      if (state === "error") return { state, code: `${kind}.${fault}`, ...inUse };
      if (state !== "ready") return { state, ...inUse };
      return { state: mouse ? MOUSE_STATES[mouse] : isPreviewing ? "preview" : "ready", ...inUse };
    },
    get bounds() {
      if (!kept || !config.outputs.game) return undefined;
      const { posX, posY, width, height } = config;
      return onSomeDisplay({ x: posX + dragged.x, y: posY + dragged.y, width, height }, displays());
    },
    get mouse() {
      return mouse;
    },
    update(next, show) {
      if (next.posX !== config.posX || next.posY !== config.posY) dragged = { x: 0, y: 0 };
      config = next;
      if (!next.outputs.game) mouse = undefined;
      if (!show) close();
      else if (kept && show.address === address) {
        kept.resize(pageSize());
        kept.restyle(show.style);
      } else {
        close();
        address = show.address;
        kept = keepPage({ browser, show, size: pageSize(), onChange, onPicture });
        kept.photograph(isWatched);
      }
      onChange();
    },
    settingsFor(target) {
      const { outputs, width, height, opacity, obsScale, obsOpacity } = config;
      const isGame = target === "game";
      return {
        mirror: kind,
        width,
        height,
        scale: gameScale(),
        obsScale: isGame ? gameScale() : obsScale,
        obsOpacity: isGame ? opacity : obsOpacity,
        frameFormat: "image/png",
        // What the operator types to sign in somewhere is none of the viewers' business.
        held: !kept?.isPresentable || (!isGame && mouse === "usesPage"),
        obsEnabled: outputs[target],
        capturing: kept !== undefined,
        ...(isGame && mouse && { mouse }),
      };
    },
    watch(on) {
      isWatched = on;
      kept?.photograph(on);
    },
    reload: () => kept?.reload(),
    useMouse(use) {
      mouse = use;
      dragged = { x: 0, y: 0 };
      onChange();
    },
    input(input) {
      if (input.kind !== "drag") {
        if (mouse === "usesPage") kept?.page?.input(input);
      } else if (mouse === "movesWindow") {
        dragged = { x: dragged.x + input.right, y: dragged.y + input.down };
        onChange();
      }
    },
    loadedPage: () => kept?.loaded() ?? Promise.reject(new Error("There is no page")),
    setPreview(on) {
      isPreviewing = on;
      onChange();
    },
    close,
  };
}
