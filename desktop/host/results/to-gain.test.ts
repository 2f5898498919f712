import { expect, test } from "vitest";
import { readSeason } from "./season-file";
import { standingsOf } from "./standings";
import { pointsToPass, roundsToCome, type Tonight } from "./to-gain";

interface Rules {
  /** Rounds of the calendar; none for an unknown one. */
  planned?: { round: number; races?: number; worth?: number }[];
  countedRounds?: number;
  tonight?: Partial<Tonight>;
}

const rounds = (...numbers: number[]) => numbers.map((round) => ({ round }));

/** What the second of the championship is told to gain. A place brings 10, 6 or 3 points. */
function gainOf(races: [round: number, ...names: string[]][], rules: Rules): number | null {
  const { planned = [], countedRounds, tonight } = rules;
  const { season } = readSeason(
    JSON.stringify({
      points: [10, 6, 3],
      countedRounds,
      calendar: planned.map((round) => ({ ...round, track: "Spa" })),
      races: races.map(([round, ...drivers]) => ({ round, event: round, track: "Spa", drivers })),
    }),
  );
  const [, second] = standingsOf(season, undefined);
  const toCome = roundsToCome(season, { id: 0, name: "" }, { round: 3, event: 99, races: 1, ...tonight });
  return pointsToPass(second!.pointsAhead!, second!, toCome, countedRounds);
}

test.each<[string, Parameters<typeof gainOf>[0], Rules, number | null]>([
  [
    "one race to come, and a win would do",
    [
      [1, "Ann", "Bo"],
      [2, "Ann", "Bo"],
    ],
    { planned: rounds(1, 2, 3) },
    9,
  ],
  [
    "one race to come, and even a win would not",
    [
      [1, "Ann", "Bo"],
      [2, "Ann", "Cy", "Bo"],
    ],
    { planned: rounds(1, 2, 3) },
    null,
  ],
  [
    "double points",
    [
      [1, "Ann", "Bo"],
      [2, "Ann", "Cy", "Bo"],
    ],
    { planned: [...rounds(1, 2), { round: 3, worth: 2 }] },
    12,
  ],
  [
    "two races tonight, as the calendar says",
    [
      [1, "Ann", "Bo"],
      [2, "Ann", "Cy", "Bo"],
    ],
    { planned: [...rounds(1, 2), { round: 3, races: 2 }] },
    12,
  ],
  [
    "two races tonight, as the event says",
    [
      [1, "Ann", "Bo"],
      [2, "Ann", "Cy", "Bo"],
    ],
    { planned: rounds(1, 2, 3), tonight: { races: 2 } },
    12,
  ],
  [
    "the season is over, and one evening had two races",
    [
      [1, "Ann", "Bo"],
      [1, "Bo", "Ann"],
      [2, "Ann", "Bo"],
      [3, "Bo", "Cy", "Ann"],
    ],
    { planned: rounds(1, 2, 3), tonight: { event: 3 } },
    null,
  ],
  [
    "a win would only replace the worst of his best two, and bring too little",
    [
      [1, "Ann", "Bo"],
      [2, "Ann", "Bo"],
    ],
    { planned: rounds(1, 2, 3), countedRounds: 2 },
    null,
  ],
  [
    "he needs more than he is behind, since his worst round goes",
    [
      [1, "Ann", "Bo"],
      [2, "Bo", "Ann", "Cy"],
      [2, "Ann", "Cy", "Bo"],
    ],
    { planned: rounds(1, 2, 3), countedRounds: 2, tonight: { races: 2 } },
    14,
  ],
  [
    "a second race tonight adds to the first one",
    [
      [1, "Ann", "Bo"],
      [2, "Ann", "Bo"],
      [3, "Bo", "Ann"],
    ],
    { planned: rounds(1, 2, 3), countedRounds: 2, tonight: { event: 3, races: 2 } },
    5,
  ],
  [
    "nobody knows what comes",
    [
      [1, "Ann", "Bo"],
      [2, "Ann", "Cy", "Bo"],
    ],
    {},
    12,
  ],
])("to gain a place: %s", (_, races, rules, points) => {
  expect(gainOf(races, rules)).toBe(points);
});
