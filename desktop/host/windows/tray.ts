// Tarvel's icon beside the clock.

import { isDeepStrictEqual } from "node:util";
import type { Application, TrayIcon } from "./window-library";
import type { TrayChoice, TrayPlan } from "./windows";

/** Answers how to change it. */
export function createTray(
  application: Application,
  icon: Buffer,
  onChoice: (choice: TrayChoice) => void,
): (plan: TrayPlan) => void {
  let tray: TrayIcon | undefined;
  let shown: TrayPlan | undefined;
  application.on("custom-menu-click", ({ customMenuEvent }) => {
    if (customMenuEvent) onChoice(customMenuEvent.id as TrayChoice);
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
