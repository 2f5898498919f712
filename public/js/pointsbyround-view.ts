// One row for each round, one column for each driver, and below them what it adds up to.

import type { RoundsDriver, SeasonRound } from "../../contract/feed";
import { inCapitals, shortNames } from "./common/drivers";
import { surnameForms, writeFittedRow } from "./common/text-fit";
import { box, flagOf, type StandingsView } from "./standings-screen";

type Score = RoundsDriver["scores"][number];

/** From so many rounds on, the frame gives some of its height to the rows. */
export const DENSE_FROM = 18;

export function roundsGrid(
  rounds: readonly SeasonRound[],
  drivers: readonly RoundsDriver[],
): NonNullable<StandingsView["grid"]> {
  const names = drivers.map(() => box("points-by-round__name"));
  const tracks = rounds.map(() => box("points-by-round__track"));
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
    ...rounds.map(({ number, last, country }, at) =>
      row(
        "",
        placeOf(
          last ? `${number}–${last}` : String(number),
          country ? flagOf(country) : box("championship__flag"),
          tracks[at]!,
        ),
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
      writeFittedRow(
        names,
        shortNames(drivers).map((name) => surnameForms(inCapitals(name))),
      );
      writeFittedRow(
        tracks,
        rounds.map(({ track }) => inCapitals(track)),
      );
    },
  };
}

const row = (look: string, ...cells: HTMLElement[]) => box(`points-by-round__row ${look}`, ...cells);

function placeOf(label: string, flag: HTMLElement, text: HTMLElement): HTMLElement {
  const bold = document.createElement("b");
  bold.textContent = label;
  return box("points-by-round__place", bold, flag, text);
}

function scoreText({ state, points, result = "DNS" }: Score): string {
  if (state === "absent") return result;
  return state === "pending" ? "–" : String(points);
}
