// Names a class on a graphic, on the colour that it has everywhere.

import type { CarClass } from "../../../contract/feed";
import { setText, setVariable } from "./write";

/** Nothing shows where everybody drives in one class. `text` says more than its name. */
export function writeClass(
  element: HTMLElement,
  carClass: CarClass | undefined,
  text = carClass?.name,
): void {
  setText(element, carClass ? text! : "");
  setVariable(element, "--class-color", carClass?.color ?? "");
}
