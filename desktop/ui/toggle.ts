// The switch that every page of the panel uses.

import { element } from "./dom";

export function createToggle(id: string): HTMLButtonElement {
  return element(
    "button",
    { className: "toggle", type: "button", attributes: { id, "aria-pressed": false } },
    element("span", { className: "knob", attributes: { "aria-hidden": true } }),
  );
}

export function setTog(toggle: Element | null, on: boolean): void {
  toggle?.classList.toggle("on", on);
  toggle?.setAttribute("aria-pressed", String(on));
}

export const isTog = (toggle: Element | null): boolean => toggle?.classList.contains("on") ?? false;
