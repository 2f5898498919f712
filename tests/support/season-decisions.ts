// What the operator changes in the random seasons of a race that is over, be it long ago.

import type { Desk } from "./season-desk";
import { canBeForgotten, type Driver } from "./season-members";
import { byHand } from "./season-operator";
import { isRace, type Result } from "./season-sheet";
import type { Deed } from "./season-story";

interface About {
  result: Result;
  /** All classes of that race. */
  all: readonly Result[];
  called: Deed["called"];
}

type Decide = (desk: Desk, about: About) => Promise<void>;

const DECISIONS: Record<Deed["what"], Decide> = {
  async swap({ edit }, { result: { race }, all }) {
    for (const { placed } of all) placed.unshift(...placed.splice(1, 1));
    await edit(({ races }) => {
      for (const { drivers } of races.find(isRace(race))!.classes) drivers.unshift(...drivers.splice(1, 1));
    });
  },
  async takeOut({ edit }, { result: { race }, all }) {
    keepNames(all);
    for (const result of all) result.isVoid = true;
    race.isTakenOut = true;
    await edit((season) => void (season.races = season.races.filter((each) => !isRace(race)(each))));
  },
  async writeAnew({ edit }, { result: { race }, all, called }) {
    keepNames(all);
    await edit(({ races }) => void (races[races.findIndex(isRace(race))] = byHand(all, called)));
    race.event = 0;
  },
};

/** What was decided about, for the course of the season; nothing where that can't be. */
export async function decide(desk: Desk, deed: Deed): Promise<string | undefined> {
  const { what, called } = deed;
  const inFile = desk.sheet.counting().filter(({ race }) => race.event > 0 && !race.isStopped);
  const result = inFile[deed.race % (inFile.length || 1)];
  if (!result) return undefined;
  const { race } = result;
  const all = inFile.filter((each) => each.race === race);
  if (!isPossible(desk, what, all)) return undefined;
  await DECISIONS[what](desk, { result, all, called });
  race.isDecided = true;
  return `${what} in round ${race.round}`;
}

/** One decision about a round is enough. */
function isPossible({ races, story }: Desk, what: Deed["what"], all: readonly Result[]): boolean {
  const [{ race }] = all as [Result];
  const inRound = races.filter(({ round }) => round === race.round);
  if (inRound.some(({ isDecided }) => isDecided)) return false;
  if (what === "swap") return true;
  // Tarvel knows such a race by its round, if that has but one, and nobody has given it another number.
  const isOnlyOne = story.hasCalendar && inRound.length === 1;
  const isFree = what === "takeOut" || (isOnlyOne && all.every(({ table }) => table !== "guest"));
  return isFree && driversIn(all).every(canBeForgotten);
}

const driversIn = (results: readonly Result[]) =>
  results.flatMap(({ placed, disqualified }) => [...placed, ...disqualified]);

/** Their race no longer says who they are. */
function keepNames(all: readonly Result[]): void {
  for (const driver of driversIn(all)) driver.keepsName = true;
}

export function disqualifyIn(results: readonly Result[], driver: Driver): void {
  for (const result of results) {
    if (!result.placed.includes(driver)) continue;
    result.placed = result.placed.filter((each) => each !== driver);
    result.disqualified.push(driver);
  }
}
