// How the full-screen tables write a driver: his names, his country and its flag.

import type { StandingsDriver } from "../../../contract/feed";
import { DEFAULT_FLAIR, inHandwriting, namesOnCard } from "../common/drivers";
import { flagPicture, takeFlagStore } from "../driver-flag";
import { marqueFontText, surnameOf } from "../driver-format";

/** Pages load the flags by themselves. Whoever has them already brings them along. */
export function renderFeatured(
  element: HTMLElement,
  driver: StandingsDriver | undefined,
  flags?: DocumentFragment | null,
): void {
  if (flags) takeFlagStore(flags);
  element.replaceChildren(...(driver ? driverBlock(driver) : []));
}

export function driverBlock(
  driver: StandingsDriver,
  surnameClass = "championship__last-name",
): HTMLElement[] {
  const { country } = driver;
  const [firstName, surname] = namesOf(driver);
  return [
    box("championship__first-name", inHandwriting(firstName)),
    box(surnameClass, ...letters(surname)),
    box("championship__country", marqueFontText(country)),
    countryFlag(null, country, DEFAULT_FLAIR),
  ];
}

/** All that stands before his surname is his first name: "Juan Pablo". */
export function namesOf({ name, carNumber }: StandingsDriver): [firstName: string, surname: string] {
  const written = marqueFontText(name);
  const surname = surnameOf(name);
  const firstName = written.slice(0, Math.max(0, written.lastIndexOf(surname))).trim();
  return namesOnCard(firstName, surname, carNumber);
}

/** Empty where the store has neither. */
export function countryFlag(
  flags: DocumentFragment | null | undefined,
  country: string | undefined,
  otherwise?: string,
): HTMLElement {
  if (flags) takeFlagStore(flags);
  const flag = box("championship__flag");
  if (country || otherwise) flag.append(flagPicture(country, otherwise));
  return flag;
}

/** One element for each, so that they can come and move apart. */
export const letters = (text: string) =>
  [...text].map((letter) => box("", letter === " " ? "\u00A0" : letter));

export function box(className: string, ...content: (string | Node)[]): HTMLElement {
  const element = document.createElement("div");
  if (className) element.className = className.trim();
  element.append(...content);
  return element;
}
