// The two windows with outside pages, kept in step with the operator's settings.

import type { DisplayInfo, MirrorStatus } from "../../../contract/bridge";
import type { Configuration } from "../../../contract/configuration";
import type { MirrorKind } from "../../../contract/feed";
import { chatAddress, styleScript } from "./chat-page";
import { createMirrorViewers, type MirrorViewers } from "./mirror-viewers";
import { createMirrorWindow, type MirrorWindow } from "./mirror-window";
import { portOf } from "./outside/guarded-proxy";
import type { PageToShow } from "./outside/kept-page";
import type { OutsideBrowser } from "./outside/outside-browser";
import type { GameWindowPlan } from "./windows";

export interface MirrorParts {
  browser: OutsideBrowser;
  config(): Configuration;
  displays(): readonly DisplayInfo[];
  /**
   * Called only when the status differs from the one told last for that kind.
   */
  onStatus(kind: MirrorKind, status: MirrorStatus): void;
  /** The windows over the game are to stand or act differently. */
  onPlansChange(): void;
  chatService?: string;
  chatFonts: readonly string[];
  /** Of the local server. */
  ports(): readonly number[];
}

export interface Mirrors extends Readonly<Record<MirrorKind, MirrorWindow>> {
  viewers: MirrorViewers;
  /** Takes up changed settings. */
  update(): void;
  /**
   * At most one plan for each kind, and none for a mirror without bounds: one that has no page or
   * is switched off for the game.
   */
  windows(origin: string): GameWindowPlan[];
  close(): void;
}

const KINDS: readonly MirrorKind[] = ["browser", "streamlabs"];

export function createMirrors(parts: MirrorParts): Mirrors {
  const { browser, config, displays, onStatus, onPlansChange } = parts;
  // The last status told, as text, since `status` is a new object at each reading and could not be
  // compared by identity.
  const told: Partial<Record<MirrorKind, string>> = {};
  // These callbacks use `mirrors`, which is declared further down, so none may run before both
  // windows have been created.
  const viewers = createMirrorViewers({
    settingsFor: (kind, target) => mirrors[kind].settingsFor(target),
    onAudience: (kind, isWatched) => mirrors[kind].watch(isWatched),
    onInput: (kind, input) => mirrors[kind].input(input),
  });
  const create = (kind: MirrorKind) =>
    createMirrorWindow({
      kind,
      browser,
      config: config()[kind],
      displays,
      onPicture: (picture) => viewers.showPicture(kind, picture),
      // Runs at every change, even when the status is the same: a dragged window, for one, alters
      // its plan but not its status.
      onChange() {
        viewers.refresh(kind);
        onPlansChange();
        const { status } = mirrors[kind];
        const text = JSON.stringify(status);
        if (text !== told[kind]) onStatus(kind, status);
        told[kind] = text;
      },
    });
  const mirrors = { browser: create("browser"), streamlabs: create("streamlabs") };

  return {
    ...mirrors,
    viewers,
    update() {
      // Comes before the loop, because a mirror's update may open this very address at once.
      browser.letThrough(typedAddress(config().browser.url, parts.ports()));
      for (const kind of KINDS) mirrors[kind].update(config()[kind], pageToShow(kind, parts));
    },
    windows: (origin) =>
      KINDS.flatMap((kind): GameWindowPlan[] => {
        const { bounds, mouse, status } = mirrors[kind];
        if (!bounds) return [];
        const address = `${origin}/${kind}.html?target=game`;
        const takesInput = mouse !== undefined;
        // A window that takes the mouse or shows a preview can be seen without the game. One that
        // is merely "ready" has needsGame true and is moved beside the displays until the game is
        // there.
        const needsGame = !takesInput && status.state !== "preview";
        return [{ kind: "overGame", name: kind, address, bounds, takesInput, needsGame }];
      }),
    // Closing a mirror calls no onChange, so neither onStatus nor onPlansChange hears of it from
    // here.
    close() {
      for (const kind of KINDS) mirrors[kind].close();
    },
  };
}

/** Whatever is typed, the control panel stays out of reach. */
function typedAddress(address: string, ownPorts: readonly number[]): URL | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url && !ownPorts.includes(portOf(url)) ? url : undefined;
}

function pageToShow(kind: MirrorKind, parts: MirrorParts): PageToShow | undefined {
  const { browser, streamlabs } = parts.config();
  const { outputs } = kind === "browser" ? browser : streamlabs;
  // One output is enough to keep the page open. With both off, the undefined makes the mirror's
  // update close it.
  if (!outputs.game && !outputs.obs) return undefined;
  if (kind === "browser")
    return browser.url ? { address: browser.url, isPrivate: false, admits: isWebAddress } : undefined;
  if (!streamlabs.code) return undefined;
  const address = chatAddress(streamlabs.code, parts.chatService);
  // A new code changes the address, and the mirror then closes its page and opens another. A new
  // style alone leaves the address as it was, so the open page is only restyled.
  return {
    address,
    isPrivate: true,
    // It shows chat messages, and they may hold links.
    admits: ({ href }) => href === address,
    style: styleScript(streamlabs, parts.chatFonts),
  };
}

/**
 * URL gives the protocol in lower case and with its colon, hence "https:".
 */
const isWebAddress = ({ protocol }: URL) => protocol === "https:" || protocol === "http:";
