// The pages that show the pictures of an outside page: one in its window over the game, others in the stream.

import type { WebSocket } from "ws";
import type { MirrorInput, MirrorKind, MirrorSettings } from "../../../contract/feed";
import { DEFAULT_TARGET, type Target } from "../../../contract/regions";
import { isObject } from "../../../public/js/common/is-object";
import type { SocketRoad } from "../server/server";
import type { WindowPages } from "./fallen-pages";
import { readMirrorInput } from "./mirror-input";

interface Viewer {
  socket: WebSocket;
  kind: MirrorKind;
  path: string;
  target: Target;
  toldSettings?: string;
  isLooking: boolean;
  isSending: boolean;
  /** The newest picture, when the one before is still on its way. */
  next?: Buffer;
}

export interface MirrorViewers extends SocketRoad, WindowPages {
  showPicture(kind: MirrorKind, picture: Buffer): void;
  /** Tells every page of this mirror how to show it. */
  refresh(kind: MirrorKind): void;
}

export interface MirrorViewerParts {
  settingsFor(kind: MirrorKind, target: Target): MirrorSettings;
  /** Whether anybody looks, asked for every time that this may have changed. */
  onAudience(kind: MirrorKind, isWatched: boolean): void;
  /** From the window over the game. */
  onInput(kind: MirrorKind, input: MirrorInput): void;
}

export function createMirrorViewers({ settingsFor, onAudience, onInput }: MirrorViewerParts): MirrorViewers {
  const viewers = new Set<Viewer>();
  const pictures = new Map<MirrorKind, Buffer>();
  let tellGreeted: Parameters<WindowPages["onGreeted"]>[0] = () => {};
  let tellGone = tellGreeted;
  const looksAt = ({ kind, target }: Viewer) => {
    const { obsEnabled, capturing } = settingsFor(kind, target);
    return obsEnabled && capturing;
  };
  const viewersOf = (kind: MirrorKind) => [...viewers].filter((viewer) => viewer.kind === kind);

  function countAudience(kind: MirrorKind): void {
    const isWatched = viewersOf(kind).some(looksAt);
    // Nobody kept it up to date meanwhile.
    if (!isWatched) pictures.delete(kind);
    onAudience(kind, isWatched);
  }

  function greet(socket: WebSocket, data: Record<string, unknown>): Viewer | undefined {
    const kind = KINDS.get(data.client);
    if (!kind) return undefined;
    const target = data.target === "game" ? "game" : DEFAULT_TARGET;
    const path = `/${kind}.html`;
    const viewer: Viewer = { socket, kind, path, target, isLooking: false, isSending: false };
    viewers.add(viewer);
    tellGreeted(viewer);
    sendSettings(viewer);
    countAudience(kind);
    return viewer;
  }

  function sendSettings(viewer: Viewer): void {
    const { socket, kind, target, toldSettings } = viewer;
    const text = JSON.stringify({ event: "ExternalOverlayConfig", data: settingsFor(kind, target) });
    if (text !== toldSettings) socket.send(text);
    viewer.toldSettings = text;
    // A page on which nothing moves sends no other picture.
    const picture = pictures.get(kind);
    const isLooking = looksAt(viewer);
    if (picture && isLooking && !viewer.isLooking) sendPicture(viewer, picture);
    viewer.isLooking = isLooking;
  }

  /** A page that cannot keep up skips pictures, and always ends with the newest. */
  function sendPicture(viewer: Viewer, picture: Buffer): void {
    if (viewer.isSending) {
      viewer.next = picture;
      return;
    }
    viewer.isSending = true;
    viewer.socket.send(picture, () => {
      viewer.isSending = false;
      const { next } = viewer;
      viewer.next = undefined;
      if (next) sendPicture(viewer, next);
    });
  }

  return {
    maxMessageBytes: 64 * 1024,
    accept(socket) {
      let viewer: Viewer | undefined;
      socket.on("message", (text, isBinary) => {
        const { event, data } = isBinary ? {} : parsed(text.toString());
        if (!isObject(data)) return;
        if (event === "ClientReady") viewer ??= greet(socket, data);
        else if (event === "MirrorInput" && viewer?.target === "game") {
          const input = readMirrorInput(data);
          if (input) onInput(viewer.kind, input);
        }
      });
      socket.on("error", () => socket.terminate());
      socket.on("close", () => {
        if (!viewer) return;
        viewers.delete(viewer);
        countAudience(viewer.kind);
        tellGone(viewer);
      });
    },
    onGreeted(listener) {
      tellGreeted = listener;
    },
    onGone(listener) {
      tellGone = listener;
    },
    showPicture(kind, picture) {
      pictures.set(kind, picture);
      for (const viewer of viewersOf(kind)) if (looksAt(viewer)) sendPicture(viewer, picture);
    },
    refresh(kind) {
      viewersOf(kind).forEach(sendSettings);
      countAudience(kind);
    },
  };
}

/** By the names under which the pages announce themselves. */
const KINDS = new Map<unknown, MirrorKind>([
  ["external-browser", "browser"],
  ["external-streamlabs", "streamlabs"],
]);

function parsed(text: string): Record<string, unknown> {
  try {
    const message: unknown = JSON.parse(text);
    return isObject(message) ? message : {};
  } catch {
    return {};
  }
}
