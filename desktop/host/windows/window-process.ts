// Draws the windows, in a process of its own: the system's window library takes its time for each picture, and may
// fall over, while the host has a race on air.

import { readFileSync } from "node:fs";
import { isDeepStrictEqual } from "node:util";
import { whyNoWindows } from "../optional-packages";
import { displaysOf, type Monitor } from "./displays";
import { type Desktop, type Layer, layerOf } from "./layers";
import type {
  AnyWindowPlan,
  Bounds,
  FromWindowProcess,
  ToWindowProcess,
  TrayChoice,
  TrayPlan,
} from "./windows";
import { openWindowsDesktop } from "./windows-desktop";

/** The part of the window library that is used here. It is not installed everywhere, so neither are its types. */
interface WindowLibrary {
  Application: new () => {
    whenReady(options: { interval: number }): Promise<void>;
    createWebContext(options: { dataDirectory: string }): WebContext;
    createBrowserWindow(options: Record<string, unknown>): NativeWindow;
    createTrayIcon(options: Record<string, unknown>): TrayIcon;
    on(event: "custom-menu-click", listener: (click: { customMenuEvent?: { id: string } }) => void): void;
  };
}
type Application = InstanceType<WindowLibrary["Application"]>;
type WebContext = object;
interface TrayIcon {
  setMenu(menu: object): void;
}
interface NativeWindow {
  createWebview(options: Record<string, unknown>): Webview;
  getAvailableMonitors(): Monitor[];
  getPrimaryMonitor(): Monitor | null;
  setPosition(x: number, y: number): void;
  setSize(width: number, height: number): void;
  setIgnoreCursorEvents(ignore: boolean): void;
  setSkipTaskbar(skip: boolean): void;
  setWindowIcon(icon: Uint8Array): void;
  setTaskbarIcon(icon: Uint8Array): void;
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
  evaluateScript(script: string): void;
  on(event: "page-load-finished", listener: () => void): void;
}

const LIBRARY = "@webviewjs/webview";
// This file is built into dist/.
const ICON_FILE = new URL("../assets/icon/tarvel.png", import.meta.url);
const PUMP_MS = 16;
const LOOK_FOR_DISPLAYS_MS = 2000;
const LOOK_FOR_GAME_MS = 200;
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
process.on("uncaughtException", giveUp);
run(process.argv[2]!).catch(giveUp);

/** The host tells the operator why. */
function giveUp(error: Error): void {
  process.send?.({ unavailable: whyNoWindows(error) } satisfies FromWindowProcess, () => process.exit(1));
}

async function run(dataDirectory: string): Promise<void> {
  const library: WindowLibrary = await import(LIBRARY);
  const application = new library.Application();
  await application.whenReady({ interval: PUMP_MS });
  const context = application.createWebContext({ dataDirectory });
  // Only a window can say which monitors there are, and the application would end with its last one.
  const scout = application.createBrowserWindow({ visible: false, width: 1, height: 1 });
  const open = new Map<string, OpenWindow>();
  const desktop = process.platform === "win32" ? await openWindowsDesktop() : undefined;
  const icon = readFileSync(ICON_FILE);
  const showTray = desktop && createTray(application, icon);
  let isGameRunning = false;
  let isGameThere = false;
  /** Of the overlays, as they were ordered last. */
  let order = "";

  process.on("message", ({ plans, tray, ...told }: ToWindowProcess) => {
    isGameRunning = told.isGameRunning;
    if (tray) showTray?.(tray);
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
    lookForGame();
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
  setInterval(lookForGame, LOOK_FOR_GAME_MS);

  /** Graphics lie over the game: without it nothing of them covers the desktop, and what is opened over it covers them. */
  function lookForGame(): void {
    const game = desktop?.findGame();
    const wasThere = isGameThere;
    isGameThere = game ? !game.isMinimised : isGameRunning;
    if (isGameThere !== wasThere) for (const opened of open.values()) place(opened);
    if (!desktop) return;
    const panel = [...open.values()].find(({ plan }) => plan.kind === "panel")?.window.getNativeHandle();
    const now: Desktop = { game: game?.handle, panel, front: desktop.frontWindow() };
    const layers = new Map<Layer, bigint[]>();
    for (const { plan, window } of open.values()) {
      if (plan.kind !== "overlay") continue;
      const layer = layerOf(plan.needsGame, now);
      layers.set(layer, [...(layers.get(layer) ?? []), window.getNativeHandle()]);
    }
    const text = [now.game, panel, ...[...layers].flat()].join();
    if (text === order) return;
    order = text;
    for (const [layer, handles] of layers) desktop.layer(handles, layer, now);
  }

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
      if (!desktop) view.on("page-load-finished", () => place(opened));
      letThrough(opened);
      place(opened);
    } else {
      // The process that draws it has an icon of its own, which nobody would take for Tarvel's.
      window.setWindowIcon(icon);
      window.setTaskbarIcon(icon);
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
    if (!isDeepStrictEqual({ ...plan, address: "" }, { ...before, address: "" })) place(opened);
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

  /** One without a game below it stays open beside the displays, since its page goes on recording. */
  function place({ plan, window, view }: OpenWindow): void {
    if (plan.kind !== "overlay") return;
    const { bounds, pageWidth, needsGame } = plan;
    window.setSize(bounds.width, bounds.height);
    const left = isGameThere || !needsGame ? bounds.x : besideDisplays();
    window.setPosition(left, bounds.y);
    // Other desktops than that of Windows may pull it back.
    if (!desktop) {
      const opacity = left < besideDisplays() ? 1 : 0;
      view.evaluateScript(`document.documentElement.style.opacity = ${opacity}`);
    }
    view.zoom(pageWidth ? bounds.width / window.scaleFactor() / pageWidth : 1);
  }

  function besideDisplays(): number {
    return Math.max(...scout.getAvailableMonitors().map(({ position, size }) => position.x + size.width));
  }
}

/** Answers how to change it. */
function createTray(application: Application, icon: Buffer): (plan: TrayPlan) => void {
  let tray: TrayIcon | undefined;
  let shown: TrayPlan | undefined;
  application.on("custom-menu-click", ({ customMenuEvent }) => {
    if (customMenuEvent) tell({ chosen: customMenuEvent.id as TrayChoice });
  });
  return (plan) => {
    // It comes with every message, and an open menu would close.
    if (isDeepStrictEqual(plan, shown)) return;
    shown = plan;
    const { tooltip, choices } = plan;
    const menu = { items: Object.entries(choices).map(([id, label]) => ({ id, label })) };
    if (tray) tray.setMenu(menu);
    else tray = application.createTrayIcon({ id: "tarvel", icon: { data: icon }, tooltip, menu });
  };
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
