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
export function nameParts(prefix: string, { name }: NoticeDriver): HTMLElement[] {
  const { first, last } = splitDriverName(name);
  const isOneName = first.toLocaleUpperCase() === last.toLocaleUpperCase();
  return [
    part(`${prefix}-first info-first`, isOneName ? "" : marqueFontText(first)),
    part(`${prefix}-last info-last`, marqueFontText(last).toLocaleUpperCase()),
  ];
}

export function flagPart(className: string, flairName: string): HTMLElement {
  const slot = part(className);
  slot.dataset["flairName"] = flairName;
  void loadFlagStore().then((store) => setDriverFlag(slot, flairName, store));
  return slot;
}
