// The buttons that make the tower show one column at once: a second press returns it to normal.

import type { TowerMode } from "../../../contract/feed";
import { applyDomainConfig } from "../configuration";
import { element } from "../dom";
import { api } from "../host";
import { $, i18nElement } from "../page";
import type { Label } from "./controls";
import { labelled } from "./setting-controls";

const MODE_BUTTONS: readonly [id: string, mode: TowerMode, label: Label][] = [
  ["btnTowerTyre", "tyreAge", "overlays.standings.manualTyres"],
  ["btnTowerPit", "pitStops", "overlays.standings.pitStops"],
  ["btnTowerName", "surname", "overlays.standings.fullName"],
  ["btnTowerBestLap", "bestLap", "overlays.standings.bestLap"],
  ["btnTowerLastLap", "lastLap", "overlays.standings.lastLap"],
  ["btnTowerBattle", "battle", { fixed: "Battle" }],
  ["btnTowerNormal", "normal", "overlays.standings.manualNormal"],
];

let activeTowerMode: TowerMode = "normal";

export function buildTowerModes(place: Element): void {
  place.append(
    i18nElement("h3", { className: "card-title" }, "overlays.standings.manualTitle"),
    element(
      "div",
      { className: "button-row" },
      MODE_BUTTONS.map(([id, , label]) =>
        labelled("button", { className: "btn-sm", type: "button", attributes: { id } }, label),
      ),
    ),
  );
}

export function updateTowerBtns(mode: TowerMode = "normal"): void {
  activeTowerMode = mode;
  for (const [id, buttonMode] of MODE_BUTTONS) {
    const isPressed = buttonMode === mode && mode !== "normal";
    $(`#${id}`)?.classList.toggle("active", isPressed);
    $(`#${id}`)?.setAttribute("aria-pressed", String(isPressed));
  }
}

export function bindTowerMode(): void {
  for (const [id, buttonMode] of MODE_BUTTONS) {
    $(`#${id}`)?.addEventListener("click", () => {
      const next = buttonMode === activeTowerMode ? "normal" : buttonMode;
      applyDomainConfig(api.setTowerMode(next), "standings");
      updateTowerBtns(next);
    });
  }
}
