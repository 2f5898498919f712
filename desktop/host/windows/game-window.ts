// One window over the game: frameless, transparent, and out of sight while there is no game below it.

import { isDeepStrictEqual } from "node:util";
import type { Application, NativeWindow, WebContext } from "./window-library";
import type { GameWindowPlan } from "./windows";
import type { WindowsDesktop } from "./windows-desktop";

export interface GameWindow {
  readonly plan: GameWindowPlan;
  readonly handle: bigint;
  change(plan: GameWindowPlan): void;
  /** Where its plan wants it, and beside the displays without the game that it needs. */
  place(): void;
  close(): void;
}

export interface GameWindowParts {
  application: Application;
  context: WebContext;
  /** Of Windows alone. */
  desktop: WindowsDesktop | undefined;
  isGameThere(): boolean;
  /** Where nobody sees it, from the left. */
  besideDisplays(): number;
}

export function openGameWindow(first: GameWindowPlan, parts: GameWindowParts): GameWindow {
  const { application, context, desktop, isGameThere, besideDisplays } = parts;
  let plan = first;
  const window: NativeWindow = application.createBrowserWindow({
    title: `Tarvel ${plan.name}`,
    ...plan.bounds,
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
  const view = window.createWebview({
    url: plan.address,
    webContext: context,
    transparent: true,
    autoplay: true,
    hotkeysZoom: false,
  });

  /** It stays open out of sight, since its page goes on recording. */
  function place(): void {
    const { bounds, pageWidth, needsGame } = plan;
    window.setSize(bounds.width, bounds.height);
    const isSeen = isGameThere() || !needsGame;
    const left = isSeen ? bounds.x : besideDisplays();
    window.setPosition(left, bounds.y);
    // Other desktops than that of Windows may pull it back.
    if (!desktop) {
      const opacity = left < besideDisplays() ? 1 : 0;
      view.evaluateScript(`document.documentElement.style.opacity = ${opacity}`);
    }
    view.zoom(pageWidth ? bounds.width / window.scaleFactor() / pageWidth : 1);
  }

  function letClicksThrough(): void {
    window.setIgnoreCursorEvents(!plan.takesInput);
    // The library then writes all styles anew.
    desktop?.putOverGame(window.getNativeHandle(), plan.takesInput);
  }

  window.setSkipTaskbar(true);
  view.setBackgroundColor(0, 0, 0, 0);
  window.on("close", (event) => event.preventDefault());
  // Taken to a display with another scaling, the window was given another size by the system.
  window.on("scale-factor-changed", place);
  if (!desktop) view.on("page-load-finished", place);
  letClicksThrough();
  place();

  return {
    get plan() {
      return plan;
    },
    get handle() {
      return window.getNativeHandle();
    },
    change(next) {
      const before = plan;
      plan = next;
      if (plan.address !== before.address || plan.falls !== before.falls) view.loadUrl(plan.address);
      if (!isDeepStrictEqual({ ...plan, address: "" }, { ...before, address: "" })) place();
      if (plan.takesInput === before.takesInput) return;
      letClicksThrough();
      if (plan.takesInput) window.focus();
    },
    place,
    close: () => window.dispose(),
  };
}
