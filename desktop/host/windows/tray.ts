// Tarvel's icon beside the clock.

import { isDeepStrictEqual } from "node:util";
import type { Application, TrayIcon } from "./window-library";
import type { TrayChoice, TrayTexts } from "./windows";

/** Answers how to change it. */
export function createTray(
  application: Application,
  icon: Buffer,
  onChoice: (choice: TrayChoice) => void,
): (texts: TrayTexts) => void {
  let tray: TrayIcon | undefined;
  let shown: TrayTexts | undefined;
  application.on("custom-menu-click", ({ customMenuEvent }) => {
    if (customMenuEvent) onChoice(customMenuEvent.id as TrayChoice);
  });
  return (texts) => {
    // It comes with every message, and an open menu would close.
    if (isDeepStrictEqual(texts, shown)) return;
    shown = texts;
    const menu = { items: Object.entries(texts).map(([id, label]) => ({ id, label })) };
    if (tray) tray.setMenu(menu);
    else tray = application.createTrayIcon({ id: "tarvel", icon: { data: icon }, tooltip: "Tarvel", menu });
  };
}
