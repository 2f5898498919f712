// What the cards of several notices have in common.

import type { NoticeDriver } from "../../../contract/feed";
import { loadFlagStore, setDriverFlag } from "../driver-flag";
import { marqueFontText, splitDriverName } from "../driver-format";

/** Texts go in as texts: names come from outside. */
export function part(className: string, ...content: (string | Node)[]): HTMLElement {
  const element = document.createElement("div");
  element.className = className;
  element.append(...content);
  return element;
}

/** The driver as every card of the family names him: his first name above his surname. */
export function nameParts(prefix: string, driver: NoticeDriver): HTMLElement[] {
  const { first, last } = splitDriverName(driver.name);
  const hasFirst = canWrite(last) && first.toLocaleUpperCase() !== last.toLocaleUpperCase();
  return [
    part(`${prefix}-first info-first`, hasFirst ? marqueFontText(first) : ""),
    part(`${prefix}-last info-last`, surnameOn(driver)),
  ];
}

export function surnameOn({ name, carNumber }: NoticeDriver): string {
  const { last } = splitDriverName(name);
  return canWrite(last) || !carNumber ? marqueFontText(last).toLocaleUpperCase() : `#${carNumber}`;
}

/** Of names in other scripts only dashes are left. */
function canWrite(surname: string): boolean {
  return /\p{L}/u.test(surname);
}

export function flagPart(className: string, flairName: string): HTMLElement {
  const slot = part(className);
  slot.dataset["flairName"] = flairName;
  void loadFlagStore().then((store) => setDriverFlag(slot, flairName, store));
  return slot;
}
