// One row for each round, one column for each driver, and below them what it adds up to.

import type { PointsByRoundShow, RoundsDriver } from "../../contract/feed";
import { DEFAULT_FLAIR, inCapitals, shortNames } from "./common/drivers";
import { writeFitted } from "./common/text-fit";
import { box, countryFlag } from "./standings/driver-block";
import { gainNeeded, scopeText as seasonScope } from "./standings/season-scope";

export { countryFlag, renderFeatured } from "./standings/driver-block";
export { placeTitle as featuredTitle } from "./standings/season-scope";

type Score = RoundsDriver["scores"][number];

/** From so many rounds on, the frame gives some of its height to the rows. */
export const DENSE_FROM = 18;

/** Whose points they are, and how many rounds count. */
export function scopeText(show: Partial<PointsByRoundShow>): string {
  const { best, drops = 0 } = show;
  const dropped = drops > 0 ? `${drops} ${drops === 1 ? "DROP" : "DROPS"}` : "";
  const counted = best ? `BEST ${best.counted} OF ${best.of}` : dropped;
  return [seasonScope(show), counted].filter(Boolean).join(" · ");
}

/** Draws them into the grid. Pages load the flags by themselves; whoever has them already brings them along. */
export function renderRounds(
  stage: HTMLElement,
  grid: HTMLElement,
  { rounds = [], drivers = [] }: Pick<PointsByRoundShow, "rounds" | "drivers">,
  flags?: DocumentFragment | null,
): void {
  stage.classList.toggle("is-dense", rounds.length >= DENSE_FROM);
  grid.style.setProperty("--drivers", String(drivers.length));
  grid.style.setProperty("--rounds", String(Math.max(1, rounds.length)));
  const names = shortNames(drivers);
  const perDriver = (className: string, content: (driver: RoundsDriver, at: number) => (string | Node)[]) =>
    drivers.map((driver, at) =>
      box(`${className} ${driver.isFeatured ? "is-featured" : ""}`, ...content(driver, at)),
    );

  grid.replaceChildren(
    row(
      "points-by-round__head",
      box("points-by-round__heading", "ROUND"),
      ...perDriver("points-by-round__driver", ({ country }, at) => [
        countryFlag(flags, country, DEFAULT_FLAIR),
        fittedBox("points-by-round__name", inCapitals(names[at]!)),
      ]),
    ),
    ...rounds.map(({ number, last, track, country }, at) =>
      row(
        "",
        placeOf(
          last ? `${number}–${last}` : String(number ?? at + 1),
          countryFlag(flags, country),
          fittedBox("points-by-round__track", inCapitals(track)),
        ),
        ...drivers.map(({ scores, isFeatured }) => {
          const score = scores?.[at] ?? { state: "pending", points: 0 };
          const look = `is-${score.state} ${isFeatured ? "is-featured" : ""}`;
          return box(`points-by-round__score ${look}`, box("", scoreText(score)));
        }),
      ),
    ),
    row(
      "points-by-round__total",
      placeOf("", box(""), box("", "TOTAL")),
      ...perDriver("championship__points", ({ points }) => [String(points ?? 0)]),
    ),
    row(
      "points-by-round__gain",
      placeOf("", box(""), box("", "TO GAIN A PLACE")),
      ...perDriver("championship__min-gain", ({ minToGain }) => [gainNeeded(minToGain)]),
    ),
  );
  fitRounds(stage, grid);
}

/** Names and circuits as their columns have room for them. A stage that is not laid out has none to tell of. */
export function fitRounds(stage: HTMLElement, grid: HTMLElement): void {
  const head = grid.querySelector(".points-by-round__head");
  if (stage.clientWidth === 0 || !head) return;
  const names = [...head.querySelectorAll<HTMLElement>(".points-by-round__name")];
  head.classList.remove("is-tight");
  if (!names.map((name) => fitWhole(name, SMALLEST.besideFlag)).every(Boolean)) {
    // Surnames say more than flags.
    head.classList.add("is-tight");
    for (const name of names) fitWhole(name, SMALLEST.alone);
  }
  for (const track of grid.querySelectorAll<HTMLElement>(".points-by-round__track")) {
    fitWhole(track, SMALLEST.track);
  }
}

/** Parts of their full size. */
const SMALLEST = { besideFlag: 0.76 / 1.4, alone: 0.6 / 1.4, track: 0.54 / 1.2 };

/** Beside the flag, if there is one. False if only a part of the text has room. */
function fitWhole(element: HTMLElement, smallest: number): boolean {
  const text = element.dataset["text"]!;
  const cell = element.parentElement!;
  const isName = cell.classList.contains("points-by-round__driver");
  const taken = 2 * Number.parseFloat(getComputedStyle(cell).paddingLeft);
  const flag = cell.firstElementChild as HTMLElement;
  const room = isName ? cell.clientWidth - taken - flag.offsetWidth : element.clientWidth;
  writeFitted(element, text, room, smallest);
  return element.textContent === text;
}

/** What stands in it may be a shorter form by now. */
function fittedBox(className: string, text: string): HTMLElement {
  const element = box(className, text);
  element.dataset["text"] = text;
  return element;
}

const row = (look: string, ...cells: HTMLElement[]) => box(`points-by-round__row ${look}`, ...cells);

function placeOf(label: string, flag: HTMLElement, text: HTMLElement): HTMLElement {
  const bold = document.createElement("b");
  bold.textContent = label;
  return box("points-by-round__place", bold, flag, text);
}

function scoreText({ state, points }: Score): string {
  if (state === "absent") return "DNS";
  return state === "pending" ? "–" : String(points);
}
