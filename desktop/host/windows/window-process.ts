// Draws the windows, in a process of its own: the system's window library takes its time for each picture, and may
// fall over, while the host has a race on air.

import { isDeepStrictEqual } from "node:util";
import { missingRuntime } from "../optional-packages";
import { displaysOf, type Monitor } from "./displays";
import type { AnyWindowPlan, Bounds, FromWindowProcess, ToWindowProcess } from "./windows";
import { openWindowsDesktop } from "./windows-desktop";

/** The part of the window library that is used here. It is not installed everywhere, so neither are its types. */
interface WindowLibrary {
  Application: new () => {
    whenReady(options: { interval: number }): Promise<void>;
    createWebContext(options: { dataDirectory: string }): WebContext;
    createBrowserWindow(options: Record<string, unknown>): NativeWindow;
  };
}
type WebContext = object;
interface NativeWindow {
  createWebview(options: Record<string, unknown>): Webview;
  getAvailableMonitors(): Monitor[];
  getPrimaryMonitor(): Monitor | null;
  setPosition(x: number, y: number): void;
  setSize(width: number, height: number): void;
  setIgnoreCursorEvents(ignore: boolean): void;
  setSkipTaskbar(skip: boolean): void;
  focus(): void;
  scaleFactor(): number;
  getNativeHandle(): bigint;
  on(event: "close", listener: (event: { preventDefault(): void }) => void): void;
  on(event: "scale-factor-changed", listener: () => void): void;
  dispose(): void;
}
interface Webview {
  loadUrl(address: string): void;
  setBackgroundColor(red: number, green: number, blue: number, alpha: number): void;
  zoom(factor: number): void;
}

const LIBRARY = "@webviewjs/webview";
const PUMP_MS = 16;
const LOOK_FOR_DISPLAYS_MS = 2000;
const PANEL_SIZE = { width: 1280, height: 800 };

interface OpenWindow {
  plan: AnyWindowPlan;
  window: NativeWindow;
  view: Webview;
}

const tell = (message: FromWindowProcess) => process.send?.(message);

// Ctrl+C reaches every process of the terminal. The host decides when its windows go.
process.on("SIGINT", () => {});
process.on("disconnect", () => process.exit(0));
// Some gaming PCs were stripped of the system's web engine, which only shows with the first page. The host tells the
// operator the last line that it reads here.
process.on("uncaughtException", (error) => {
  console.error((missingRuntime(error) ?? error.message).split("\n")[0]);
  process.exit(1);
});

run(process.argv[2]!).catch((error: NodeJS.ErrnoException) => {
  const isMissing = error.code === "ERR_MODULE_NOT_FOUND";
  const reason = isMissing
    ? `they need Node.js 24, and this is ${process.version}`
    : (missingRuntime(error) ?? error.message);
  tell({ unavailable: reason.split("\n")[0]! });
  process.disconnect();
});

async function run(dataDirectory: string): Promise<void> {
  const library: WindowLibrary = await import(LIBRARY);
  const application = new library.Application();
  await application.whenReady({ interval: PUMP_MS });
  const context = application.createWebContext({ dataDirectory });
  // Only a window can say which monitors there are, and the application would end with its last one.
  const scout = application.createBrowserWindow({ visible: false, width: 1, height: 1 });
  const open = new Map<string, OpenWindow>();
  const desktop = process.platform === "win32" ? await openWindowsDesktop() : undefined;

  process.on("message", ({ plans }: ToWindowProcess) => {
    for (const [name, { window }] of open) {
      if (plans.some((plan) => plan.name === name)) continue;
      open.delete(name);
      window.dispose();
    }
    for (const plan of plans) {
      const present = open.get(plan.name);
      if (present) change(present, plan);
      else open.set(plan.name, create(plan));
    }
  });

  let known = "";
  const lookForDisplays = () => {
    const monitors = scout.getAvailableMonitors();
    const displays = displaysOf(monitors, scout.getPrimaryMonitor(), desktop?.monitorPath);
    const text = JSON.stringify(displays);
    if (text !== known) tell({ displays });
    known = text;
  };
  lookForDisplays();
  setInterval(lookForDisplays, LOOK_FOR_DISPLAYS_MS);

  function create(plan: AnyWindowPlan): OpenWindow {
    const isOverlay = plan.kind === "overlay";
    const window = application.createBrowserWindow(
      isOverlay ? overlayOptions(plan) : panelOptions(plan.title, scout.getPrimaryMonitor()),
    );
    const view = window.createWebview({
      url: plan.address,
      webContext: context,
      transparent: isOverlay,
      autoplay: true,
      hotkeysZoom: !isOverlay,
    });
    const opened: OpenWindow = { plan, window, view };
    if (isOverlay) {
      window.setSkipTaskbar(true);
      view.setBackgroundColor(0, 0, 0, 0);
      window.on("close", (event) => event.preventDefault());
      // Taken to a display with another scaling, the window was given another size by the system.
      window.on("scale-factor-changed", () => place(opened));
      letThrough(opened);
      place(opened);
    } else {
      window.on("close", () => {
        open.delete(plan.name);
        tell({ closed: plan.name });
      });
    }
    return opened;
  }

  function change(opened: OpenWindow, plan: AnyWindowPlan): void {
    const { plan: before, window, view } = opened;
    opened.plan = plan;
    if (plan.address !== before.address) view.loadUrl(plan.address);
    if (plan.kind !== "overlay" || before.kind !== "overlay") return;
    if (!isDeepStrictEqual([plan.bounds, plan.pageWidth], [before.bounds, before.pageWidth])) place(opened);
    if (plan.takesInput === before.takesInput) return;
    letThrough(opened);
    if (plan.takesInput) window.focus();
  }

  function letThrough({ plan, window }: OpenWindow): void {
    if (plan.kind !== "overlay") return;
    window.setIgnoreCursorEvents(!plan.takesInput);
    // The library then writes all styles anew.
    desktop?.makeOverlay(window.getNativeHandle(), plan.takesInput);
  }
}

function place({ plan, window, view }: OpenWindow): void {
  if (plan.kind !== "overlay") return;
  const { bounds, pageWidth } = plan;
  window.setSize(bounds.width, bounds.height);
  window.setPosition(bounds.x, bounds.y);
  view.zoom(pageWidth ? bounds.width / window.scaleFactor() / pageWidth : 1);
}

const overlayOptions = ({ name, bounds }: { name: string; bounds: Bounds }) => ({
  title: `Tarvel ${name}`,
  ...bounds,
  decorations: false,
  transparent: true,
  alwaysOnTop: true,
  resizable: false,
  // The game would lose the keyboard.
  focused: false,
  windowsSkipTaskbar: true,
  windowsUndecoratedShadow: false,
  macosHasShadow: false,
});

/** In the middle, since most graphics stand at the edges, and above it. */
function panelOptions(title: string, monitor: Monitor | null) {
  const { position = { x: 0, y: 0 }, size = { width: 1920, height: 1080 }, scaleFactor = 1 } = monitor ?? {};
  const width = Math.min(PANEL_SIZE.width * scaleFactor, size.width);
  const height = Math.min(PANEL_SIZE.height * scaleFactor, size.height);
  const x = Math.round(position.x + (size.width - width) / 2);
  const y = Math.round(position.y + (size.height - height) / 2);
  return { title, width, height, x, y };
}
