// What the cards of several notices have in common.

import type { NoticeDriver, OfClass } from "../../../contract/feed";
import { namesOnCard } from "../common/drivers";
import { ensureFlagsLoaded as loadFlags, setDriverFlag } from "../driver-flag";
import { splitDriverName } from "../driver-format";

/** Texts go in as texts: names come from outside. */
export function makeElement(tag: string, className = "", text?: string): HTMLElement {
  const element = document.createElement(tag);
  if (className) element.className = className;
  if (text !== undefined) element.textContent = text;
  return element;
}

export function part(className: string, ...content: (string | Node)[]): HTMLElement {
  const element = makeElement("div", className);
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
export function classParts({ className }: OfClass): HTMLElement[] {
  return className === undefined ? [] : [part("class-name", className)];
}

export function namesOf({ name, carNumber }: NoticeDriver): [string, string] {
  const { first, last } = splitDriverName(name);
  return namesOnCard(first, last, carNumber);
}

let flagStore: ParentNode | undefined;

/** Whether there are any, as soon as they are there. */
export async function ensureFlagsLoaded(): Promise<boolean> {
  flagStore = await loadFlags();
  return true;
}

/** False while nobody has the flags. */
export function setFlagInto(box: HTMLElement | null, flairName: string): boolean {
  return box !== null && flagStore !== undefined && setDriverFlag(box, flairName, flagStore);
}

export function flagPart(className: string, flairName: string): HTMLElement {
  const box = part(className);
  box.dataset["flairName"] = flairName;
  void ensureFlagsLoaded().then(() => setFlagInto(box, flairName));
  return box;
}
