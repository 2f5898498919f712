// The cards over the film: the three drivers, and whose anthem plays. Drawn for any moment of their own time.

import { firstNameOf, isWholeName, readableDriverColor, surnameOf } from "../js/driver-format-core";
import { motionBackgroundMarkup } from "../js/motion-background";
import { writtenFirstName } from "../podium/presentation";
import { PODIUM_DRIVERS } from "./podium-3d/event-data";
import type { PodiumDriver } from "./podium-sequence/ceremony";
import { revealPolygon, stateAt } from "./podium-timeline";

export interface PodiumTag {
  /** Seconds. The panels behind the cards drift on a time of their own. */
  renderAt(time: number, backgroundTime?: number): void;
  dispose(): void;
}

interface TagOptions {
  drivers?: readonly PodiumDriver[];
  /** False for none; the country's name, or that of the winner. */
  anthem?: boolean | { countryName: string };
  /** Drawings from the flag store, by country. */
  flagMarkup?: Readonly<Record<string, string>>;
}

interface Card {
  element: HTMLElement;
  width: number;
  height: number;
  isAnthem: boolean;
  tint: HTMLElement;
  dots: HTMLElement;
  ink: HTMLElement[];
  loops: Animation[];
}

const DEFAULT_DRIVERS = PODIUM_DRIVERS.map(({ accent: _, ...driver }) => driver);
const COUNTRY_NAMES: Readonly<Record<string, string>> = {
  GB: "UNITED KINGDOM",
  IT: "ITALY",
  NL: "NETHERLANDS",
};
const bands = (...paths: string[]) => `<svg viewBox="0 0 640 480">${paths.join("")}</svg>`;
const band = (color: string, shape: string) => `<path fill="${color}" d="${shape}"/>`;
const flags: Readonly<Record<string, string>> = {
  "UNITED KINGDOM": bands(
    band("#012169", "M0 0h640v480H0z"),
    '<path stroke="#fff" stroke-width="96" d="M0 0l640 480M640 0L0 480"/>',
    '<path stroke="#c8102e" stroke-width="36" d="M0 0l640 480M640 0L0 480"/>',
    band("#fff", "M240 0h160v480H240zM0 160h640v160H0z"),
    band("#c8102e", "M272 0h96v480h-96zM0 192h640v96H0z"),
  ),
  ITALY: bands(
    band("#009246", "M0 0h213.3v480H0z"),
    band("#fff", "M213.3 0h213.4v480H213.3z"),
    band("#ce2b37", "M426.7 0H640v480H426.7z"),
  ),
  NETHERLANDS: bands(
    band("#ae1c28", "M0 0h640v160H0z"),
    band("#fff", "M0 160h640v160H0z"),
    band("#21468b", "M0 320h640v160H0z"),
  ),
};

const CLASSES: Readonly<Record<number, string>> = { 1: "first", 2: "second", 3: "third" };
const SUFFIXES: Readonly<Record<number, string>> = { 1: "ST", 2: "ND", 3: "RD" };
const NO_COUNTRY = "GLOBAL";
const PANEL = "#1c1b24";

export function createPodiumTag(
  stage: HTMLElement,
  { drivers = DEFAULT_DRIVERS, anthem = true, flagMarkup }: TagOptions = {},
): PodiumTag {
  const flagOf = (country = "") =>
    isolateSvgIds(own(flagMarkup, country) ?? "") || flags[own(COUNTRY_NAMES, country) ?? ""] || "";
  const countryOf = (driver: PodiumDriver) =>
    driver.countryName || own(COUNTRY_NAMES, driver.country ?? "") || (flagMarkup ? NO_COUNTRY : "");
  const countryLine = (driver: PodiumDriver) =>
    part("country", part("country-name", countryOf(driver)), flagBox("country-flag", driver));
  const flagBox = (name: string, driver: PodiumDriver, label = countryOf(driver)) => {
    const flag = part(name);
    flag.setAttribute("aria-label", label);
    flag.innerHTML = flagOf(driver.country);
    // The anthem's box is wider than a flag, and shows no edge beside it.
    flag.querySelector("svg")?.setAttribute("preserveAspectRatio", "none");
    return flag;
  };

  function podiumCard(driver: PodiumDriver): HTMLElement {
    const { first, surname } = nameParts(driver.name);
    const place = part("place", String(driver.rank));
    place.append(Object.assign(document.createElement("small"), { textContent: SUFFIXES[driver.rank] }));
    const nation = part(
      "winning-nation",
      part("winning-nation-label", "WINNING NATION"),
      countryLine(driver),
    );
    const card = cardOf(driver, CLASSES[driver.rank] ?? "", [
      part("driver", part("firstname", first), part("surname", surname)),
      driver.rank === 1 ? nation : countryLine(driver),
      place,
    ]);
    card.dataset["rank"] = String(driver.rank);
    return card;
  }

  function anthemCard(winner: PodiumDriver): HTMLElement {
    const { first, surname } = nameParts(winner.name);
    const country = (typeof anthem === "object" && anthem.countryName) || countryOf(winner) || NO_COUNTRY;
    const name = part("anthem-driver", first);
    name.append(Object.assign(document.createElement("strong"), { textContent: surname }));
    return cardOf(winner, "anthem", [
      flagBox("anthem-flag", winner, country),
      part("anthem-copy", part("anthem-title", `NATIONAL ANTHEM · ${country.toUpperCase()}`), name),
    ]);
  }

  const elements = drivers.map(podiumCard);
  const winner = drivers.find(({ rank }) => rank === 1);
  if (anthem && winner) elements.push(anthemCard(winner));
  stage.replaceChildren(...elements);
  let cards: Card[] = [];
  const measure = () => {
    cards = elements.map(recordOf);
    for (const loop of cards.flatMap(({ loops }) => loops)) loop.pause();
  };

  return {
    renderAt(time, backgroundTime = time) {
      // Not as soon as they are built: the page would lay them out in the same task, and stand still for that long.
      if (cards.length === 0) measure();
      for (const { element, width, height, isAnthem, tint, dots, ink, loops } of cards) {
        const state = stateAt(time, isAnthem);
        element.style.visibility = state.visible ? "visible" : "hidden";
        if (!state.visible) continue;
        element.style.opacity = String(state.opacity);
        element.style.clipPath = revealPolygon(width, height, state.opening);
        tint.style.opacity = String(state.tint);
        dots.style.opacity = String(state.dots);
        for (const each of ink) each.style.opacity = String(state.ink);
        for (const loop of loops) loop.currentTime = backgroundTime * 1000;
      }
    },
    dispose() {
      for (const loop of cards.flatMap(({ loops }) => loops)) loop.cancel();
      stage.replaceChildren();
    },
  };
}

let copies = 0;

/** Several copies of a drawing on one page would answer for one another's gradients and clips. */
export function isolateSvgIds(markup: string): string {
  const ids = new Set([...markup.matchAll(/\sid="([^"]+)"/g)].map(([, id]) => id!));
  if (ids.size === 0) return markup;
  const copy = `--copy-${++copies}`;
  return markup
    .replace(/(\sid=")([^"]+)"/g, (_, before, id) => `${before}${id}${copy}"`)
    .replace(/(url\(#|href="#)([^")]+)/g, (whole, _, id) => (ids.has(id) ? whole + copy : whole));
}

function cardOf(driver: PodiumDriver, name: string, content: HTMLElement[]): HTMLElement {
  const card = part(`podium-card ${name}`);
  card.insertAdjacentHTML("beforeend", motionBackgroundMarkup("podium-background is-strip"));
  card.append(...content, part("entry-tint"), part("entry-dots"));
  const colors = { primary: driver.color ?? null, secondary: driver.accent ?? null };
  card.style.setProperty("--accent", readableDriverColor(colors, PANEL));
  return card;
}

function recordOf(element: HTMLElement): Card {
  const [background, ...others] = [...element.children] as HTMLElement[];
  const [tint, dots] = others.splice(-2) as [HTMLElement, HTMLElement];
  return {
    element,
    width: element.offsetWidth,
    height: element.offsetHeight,
    tint,
    dots,
    ink: others,
    isAnthem: element.classList.contains("anthem"),
    loops: background!.getAnimations({ subtree: true }),
  };
}

function part(name: string, ...content: (string | HTMLElement)[]): HTMLElement {
  const element = Object.assign(document.createElement("div"), { className: name });
  element.append(...content);
  return element;
}

function nameParts(name: string): { first: string; surname: string } {
  const first = firstNameOf(name) || name.trim();
  const surname = surnameOf(name);
  // A team, and whoever has one name, goes by it as others do by their surnames. There is room for two lines of it.
  const written = surname.replaceAll("\u00A0", " ").toUpperCase();
  return { first: isWholeName(surname, first) ? "" : writtenFirstName(first), surname: written };
}

function own(record: Readonly<Record<string, string>> | undefined, key: string): string | undefined {
  return record && Object.hasOwn(record, key) ? record[key] : undefined;
}
