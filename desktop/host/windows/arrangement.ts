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
  log(line: string): void;
}

/** Gives the function that arranges them anew, after each change of what they depend on. */
export function arrangeWindows(parts: ArrangementParts): () => void {
  const { windows, config, mirrors, origin, panelAddress, log } = parts;
  let panel: PanelPlan[] = [{ kind: "panel", name: "panel", title: "Tarvel", address: panelAddress }];

  function arrange(): void {
    const regions = regionWindows(config(), windows.displays(), origin);
    windows.show([...regions, ...mirrors.windows(origin), ...panel]);
  }

  windows.onDisplaysChanged(arrange);
  windows.onClosed(() => {
    panel = [];
    log("The control panel was closed, and the graphics go on. The address above opens it again.");
  });
  arrange();
  return arrange;
}
