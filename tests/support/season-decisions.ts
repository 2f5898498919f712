// What the operator changes in the random seasons of a race that is over, be it long ago.

import type { Desk } from "./season-desk";
import { canBeForgotten, type Driver, firstNameOf } from "./season-members";
import { byHand } from "./season-operator";
import { isRace, type Race, type Result } from "./season-sheet";
import type { Deed } from "./season-story";

/** `all`: the classes of that race. */
type Decide = (desk: Desk, race: Race, all: readonly Result[]) => Promise<void>;

const DECISIONS: Record<Deed["what"], Decide> = {
  async disqualify({ edit }, race, all) {
    for (const { placed, disqualified } of all) disqualified.unshift(...placed.splice(0, 1));
    await edit(({ races }) => {
      for (const { drivers } of races.find(isRace(race))!.classes)
        Object.assign(drivers.find((driver) => !("result" in driver))!, { result: "DSQ" });
    });
  },
  async swap({ edit }, race, all) {
    for (const { placed } of all) placed.unshift(...placed.splice(1, 1));
    await edit(({ races }) => {
      for (const { drivers } of races.find(isRace(race))!.classes) drivers.unshift(...drivers.splice(1, 1));
    });
  },
  async takeOut({ edit }, race, all) {
    keepNames(all);
    for (const result of all) result.isVoid = true;
    race.isTakenOut = true;
    await edit((season) => void (season.races = season.races.filter((each) => !isRace(race)(each))));
  },
  async writeAnew({ edit }, race, all) {
    keepNames(all);
    await edit(({ races }) => void (races[races.findIndex(isRace(race))] = byHand(all, firstNameOf)));
    race.event = 0;
  },
};

/** What was decided about, for the course of the season; nothing where that can't be. */
export async function decide(desk: Desk, { what, race: at }: Deed): Promise<string | undefined> {
  const inFile = desk.sheet.counting().filter(({ race }) => race.event > 0 && !race.isStopped);
  const { race } = inFile[at % (inFile.length || 1)] ?? {};
  if (!race) return undefined;
  const all = inFile.filter((each) => each.race === race);
  if (!isPossible(desk, what, all)) return undefined;
  await DECISIONS[what](desk, race, all);
  race.isDecided = true;
  return `${what} in round ${race.round}`;
}

function isPossible({ races, story }: Desk, what: Deed["what"], all: readonly Result[]): boolean {
  const [{ race }] = all as [Result];
  // Whoever was disqualified still has his line, so the first two are no longer those of the first two.
  if (race.isDecided) return false;
  if (what === "swap" || what === "disqualify") return true;
  // Tarvel knows such a race by its round, if that has but one, and nobody has given it another number.
  const isOnlyOne = story.hasCalendar && races.filter(({ round }) => round === race.round).length === 1;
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
