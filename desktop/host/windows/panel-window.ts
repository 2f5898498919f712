// The control panel's own window: an ordinary one, with a title.

import type { Monitor } from "./displays";
import type { Application, WebContext } from "./window-library";
import type { PanelPlan } from "./windows";

export interface PanelWindow {
  readonly handle: bigint;
  /** Another host may have followed, at another address. */
  load(address: string): void;
  close(): void;
}

export interface PanelWindowParts {
  application: Application;
  context: WebContext;
  icon: Uint8Array;
  monitor: Monitor | null;
  /** By the operator. */
  onClosed(): void;
}

const SIZE = { width: 1280, height: 800 };
/** The window's own title bar, and the taskbar. */
const BARS_HEIGHT = 80;

export function openPanelWindow(plan: PanelPlan, parts: PanelWindowParts): PanelWindow {
  const { application, context, icon, monitor, onClosed } = parts;
  const window = application.createBrowserWindow({ title: "Tarvel", ...placeOn(monitor) });
  let { address } = plan;
  const view = window.createWebview({
    url: address,
    webContext: context,
    transparent: false,
    autoplay: true,
    hotkeysZoom: true,
  });
  // The process that draws it has an icon of its own, which nobody would take for Tarvel's.
  window.setWindowIcon(icon);
  window.setTaskbarIcon(icon);
  window.on("close", onClosed);
  return {
    get handle() {
      return window.getNativeHandle();
    },
    load(next) {
      if (next !== address) view.loadUrl(next);
      address = next;
    },
    close: () => window.dispose(),
  };
}

/** In the middle, since most graphics stand at the edges, and above it. */
function placeOn(monitor: Monitor | null) {
  const { position = { x: 0, y: 0 }, size = { width: 1920, height: 1080 }, scaleFactor = 1 } = monitor ?? {};
  const width = Math.min(SIZE.width * scaleFactor, size.width);
  const room = size.height - BARS_HEIGHT * scaleFactor;
  const height = Math.min(SIZE.height * scaleFactor, room);
  const x = Math.round(position.x + (size.width - width) / 2);
  const y = Math.round(position.y + (room - height) / 2);
  return { width, height, x, y };
}
