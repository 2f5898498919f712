// One row for each round, one column for each driver, and below them what it adds up to.

import type { RoundsDriver, SeasonRound } from "../../../contract/feed";
import { marqueFontText, splitDriverName } from "../driver-format";
import { box, flagOf, type StandingsView } from "../standings-screen";
import { fitToWidth } from "../text-fit";

type Score = RoundsDriver["scores"][number];

/** In hundredths of the picture's width. */
const DRIVERS_WIDTH = 43.1;
const GAP = 1.2;
const LARGEST_NAME = 1.4;
const TRACK = { width: 10, largest: 1.35 };

export function roundsGrid(
  rounds: readonly SeasonRound[],
  drivers: readonly RoundsDriver[],
): NonNullable<StandingsView["grid"]> {
  const names = shortNames(drivers).map((name) => box("points-by-round__name", name));
  const tracks = rounds.map(({ track }) => box("", capitals(track)));
  const perDriver = (className: string, content: (driver: RoundsDriver, at: number) => (string | Node)[]) =>
    drivers.map((driver, at) =>
      box(`${className} ${driver.isFeatured ? "is-featured" : ""}`, ...content(driver, at)),
    );

  const element = box(
    "points-by-round__rounds",
    row(
      "points-by-round__head",
      box("points-by-round__heading", "ROUND"),
      ...perDriver("points-by-round__driver", ({ country }, at) => [flagOf(country), names[at]!]),
    ),
    ...rounds.map(({ number, country }, at) =>
      row(
        "",
        placeOf(String(number), country ? flagOf(country) : box("championship__flag"), tracks[at]!),
        ...drivers.map(({ scores, isFeatured }) => {
          const score = scores[at] ?? { state: "pending", points: 0 };
          const look = `is-${score.state} ${isFeatured ? "is-featured" : ""}`;
          return box(`points-by-round__score ${look}`, box("", scoreText(score)));
        }),
      ),
    ),
    row(
      "points-by-round__total",
      placeOf("", box(""), box("", "TOTAL")),
      ...perDriver("championship__points", ({ points }) => [String(points)]),
    ),
    row(
      "points-by-round__gain",
      placeOf("", box(""), box("", "TO GAIN A PLACE")),
      ...perDriver("championship__min-gain", ({ minToGain }) => [String(minToGain ?? "-")]),
    ),
  );
  element.style.setProperty("--drivers", String(drivers.length));
  element.style.setProperty("--rounds", String(rounds.length));
  return {
    element,
    fit() {
      for (const name of names) fitToWidth(name, DRIVERS_WIDTH / drivers.length - GAP, LARGEST_NAME);
      for (const track of tracks) fitToWidth(track, TRACK.width, TRACK.largest);
    },
  };
}

const row = (look: string, ...cells: HTMLElement[]) => box(`points-by-round__row ${look}`, ...cells);
const capitals = (text: string) => marqueFontText(text).toUpperCase();

function placeOf(label: string, flag: HTMLElement, text: HTMLElement): HTMLElement {
  const bold = document.createElement("b");
  bold.textContent = label;
  return box("points-by-round__place", bold, flag, text);
}

function scoreText({ state, points }: Score): string {
  if (state === "absent") return "DNS";
  return state === "pending" ? "–" : String(points);
}

/** Surnames, with an initial for those who share one. */
export function shortNames(drivers: readonly { name: string }[]): string[] {
  const names = drivers.map(({ name }) => splitDriverName(name));
  return names.map(({ first, last }) => {
    const isShared = names.filter((other) => capitals(other.last) === capitals(last)).length > 1;
    return capitals(isShared && first !== last ? `${first.slice(0, 1)}. ${last}` : last);
  });
}
