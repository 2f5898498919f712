// Which windows there are: one for each region, the mirrored pages that show over the game, and the control panel.

import type { Configuration } from "../../../contract/configuration";
import { followFalls, type WindowPages } from "./fallen-pages";
import type { Mirrors } from "./mirrors";
import { regionWindows } from "./region-windows";
import type { GameWindowPlan, PanelPlan, Windows } from "./windows";

export interface ArrangementParts {
  windows: Windows;
  config(): Configuration;
  mirrors: Pick<Mirrors, "windows">;
  /** Who hears from the pages in them. */
  pages: readonly WindowPages[];
  /** Of the local server, without a slash at the end. */
  origin: string;
  panelAddress: string;
  opensPanel: boolean;
  onPanel(isOpen: boolean): void;
  quit(): void;
  /** In the operator's language. */
  texts(): Record<string, string>;
  log(line: string): void;
}

export interface Arrangement {
  /** After each change of what the windows depend on. */
  arrange(): void;
  /** Opens the control panel again, above everything that may cover it. */
  showPanel(): void;
  /** After each change of the language. */
  showTray(): void;
  /** Closes all of them. */
  stop(): Promise<void>;
}

export function arrangeWindows(parts: ArrangementParts): Arrangement {
  const { windows, config, mirrors, pages, origin, panelAddress, log } = parts;
  const openPanel: PanelPlan[] = [{ kind: "panel", name: "panel", address: panelAddress }];
  let panel = parts.opensPanel ? openPanel : [];
  const falls = new Map<string, number>();

  function overGame(): GameWindowPlan[] {
    const plans = [...regionWindows(config(), windows.displays(), origin), ...mirrors.windows(origin)];
    return plans.map((plan) => ({ ...plan, falls: falls.get(plan.name) ?? 0 }));
  }

  function arrange(): void {
    windows.show([...overGame(), ...panel]);
  }

  /** Answers whether there is a window for it. */
  function loadAnew(path: string): boolean {
    const fallen = overGame().find(({ address }) => address.startsWith(`${origin}${path}?`));
    if (!fallen || !windows.areAvailable) return false;
    log(`The page ${path} had fallen over in its window over the game, and is loaded anew.`);
    falls.set(fallen.name, (fallen.falls ?? 0) + 1);
    arrange();
    return true;
  }

  function showPanel(): void {
    panel = [];
    arrange();
    panel = openPanel;
    arrange();
    parts.onPanel(true);
  }

  function showTray(): void {
    const { "tray.showPanel": showPanel = "", "sidebar.quit": quit = "" } = parts.texts();
    windows.showTray({ showPanel, quit });
  }

  const leavePages = followFalls(pages, loadAnew);
  windows.onDisplaysChanged(arrange);
  windows.onTrayChoice((choice) => (choice === "quit" ? parts.quit() : showPanel()));
  windows.onClosed(() => {
    panel = [];
    parts.onPanel(false);
    log(
      "The control panel was closed, and the graphics go on. Tarvel's icon beside the clock opens it again.",
    );
  });
  arrange();
  showTray();
  return {
    arrange,
    showPanel,
    showTray,
    stop() {
      leavePages();
      return windows.stop();
    },
  };
}
