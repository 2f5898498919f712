// The buttons that make the tower show one column at once: a second press returns it to normal.

import type { TowerMode } from "../../contract/feed";
import { applyDomainConfig } from "./configuration";
import { api } from "./host";
import { $ } from "./page";

const TOWER_MODE_BUTTONS = {
  btnTowerTyre: "tyreAge",
  btnTowerPit: "pitStops",
  btnTowerName: "surname",
  btnTowerBestLap: "bestLap",
  btnTowerLastLap: "lastLap",
  btnTowerBattle: "battle",
  btnTowerNormal: "normal",
} as const satisfies Record<string, TowerMode>;

let activeTowerMode: TowerMode = "normal";

export function updateTowerBtns(mode: TowerMode = "normal"): void {
  activeTowerMode = mode;
  for (const [id, buttonMode] of Object.entries(TOWER_MODE_BUTTONS)) {
    const isPressed = buttonMode === mode && mode !== "normal";
    $(`#${id}`)?.classList.toggle("active", isPressed);
    $(`#${id}`)?.setAttribute("aria-pressed", String(isPressed));
  }
}

export function bindTowerMode(): void {
  for (const [id, buttonMode] of Object.entries(TOWER_MODE_BUTTONS)) {
    $(`#${id}`)?.addEventListener("click", () => {
      const next = buttonMode === activeTowerMode ? "normal" : buttonMode;
      applyDomainConfig(api.setTowerMode(next), "standings");
      updateTowerBtns(next);
    });
  }
}
