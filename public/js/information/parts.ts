// What the cards of several notices have in common.

import type { NoticeDriver, OfClass } from "../../../contract/feed";
import { namesOnCard } from "../common/drivers";
import { ensureFlagsLoaded, setDriverFlag } from "../driver-flag";
import { splitDriverName } from "../driver-format";

/** Texts go in as texts: names come from outside. */
export function part(className: string, ...content: (string | Node)[]): HTMLElement {
  const element = document.createElement("div");
  element.className = className;
  element.append(...content);
  return element;
}

export function nameParts(prefix: string, driver: NoticeDriver): HTMLElement[] {
  const [firstName, surname] = namesOf(driver);
  return [part(`${prefix}-first info-first`, firstName), part(`${prefix}-last info-last`, surname)];
}

export function surnameOn(driver: NoticeDriver): string {
  return namesOf(driver)[1];
}

/** Among other classes, what is true within one says so. */
export function classParts({ carClass, isOfClass }: OfClass): HTMLElement[] {
  return carClass && isOfClass ? [part("class-name", carClass.name)] : [];
}

function namesOf({ name, carNumber }: NoticeDriver): [string, string] {
  const { first, last } = splitDriverName(name);
  return namesOnCard(first, last, carNumber);
}

export function flagPart(className: string, flairName: string): HTMLElement {
  const slot = part(className);
  slot.dataset["flairName"] = flairName;
  void ensureFlagsLoaded().then((store) => setDriverFlag(slot, flairName, store));
  return slot;
}
