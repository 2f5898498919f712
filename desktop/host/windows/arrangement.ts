// Which windows there are: one for each region, the mirrored pages that show over the game, and the control panel.

import type { Configuration } from "../../../contract/configuration";
import type { Mirrors } from "./mirrors";
import { regionWindows } from "./region-windows";
import type { PanelPlan, Windows } from "./windows";

export interface ArrangementParts {
  windows: Windows;
  config(): Configuration;
  mirrors: Mirrors;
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
}

export function arrangeWindows(parts: ArrangementParts): Arrangement {
  const { windows, config, mirrors, origin, panelAddress, log } = parts;
  const openPanel: PanelPlan[] = [{ kind: "panel", name: "panel", title: "Tarvel", address: panelAddress }];
  let panel = parts.opensPanel ? openPanel : [];

  function arrange(): void {
    const regions = regionWindows(config(), windows.displays(), origin);
    windows.show([...regions, ...mirrors.windows(origin), ...panel]);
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
    windows.showTray({ tooltip: "Tarvel", choices: { showPanel, quit } });
  }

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
  return { arrange, showPanel, showTray };
}
