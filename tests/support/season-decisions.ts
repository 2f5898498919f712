// What stewards and operator decide in the random seasons about a race that is over, be it long ago.

import type { Desk } from "./season-desk";
import { canBeForgotten, type Driver } from "./season-members";
import { byHand } from "./season-operator";
import { isRace, type Result } from "./season-sheet";
import type { Deed } from "./season-story";

interface About {
  /** The class of a race in which he drove. */
  result: Result;
  driver: Driver;
  /** From 1. */
  place: number;
  /** All classes of that race. */
  all: readonly Result[];
  called: Deed["called"];
}

type Decide = (desk: Desk, about: About) => Promise<void>;

const PENALTY = -3;

const DECISIONS: Record<Deed["what"], Decide> = {
  async place(desk, about) {
    const { result, driver, place } = about;
    result.placed.splice(result.placed.indexOf(driver), 1);
    result.placed.splice(place - 1, 0, driver);
    await correct(desk, about, { place });
  },
  async disqualify(desk, about) {
    disqualifyIn([about.result], about.driver);
    await correct(desk, about, { disqualified: true });
  },
  async takePoints(desk, about) {
    desk.sheet.penalties.push({ who: about.driver, round: about.result.race.round, points: PENALTY });
    await correct(desk, about, { points: PENALTY });
  },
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
  const driver = result?.placed[deed.driver % result.placed.length];
  if (!result || !driver) return undefined;
  const { race, placed } = result;
  const all = inFile.filter((each) => each.race === race);
  if (!isPossible(desk, what, all)) return undefined;
  await DECISIONS[what](desk, { result, driver, place: 1 + (deed.place % placed.length), all, called });
  race.isDecided = true;
  return `${what} ${driver.name} in round ${race.round}`;
}

/** Stewards count the races of a round, so none of them may go after that. */
function isPossible({ races, story }: Desk, what: Deed["what"], all: readonly Result[]): boolean {
  if (what === "place" || what === "disqualify" || what === "takePoints") return true;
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

async function correct({ edit }: Desk, { result: { race }, driver, called }: About, what: object) {
  const { id, names } = driver;
  const who = called === "id" && id > 0 ? id : called === "oldName" ? names[0] : names.at(-1);
  await edit(({ races, corrections }) => {
    const inRound = races.filter((each) => each.round === race.round && !("void" in each));
    const number = 1 + inRound.findIndex(isRace(race));
    corrections!.push({ round: race.round, race: number, driver: who, ...what });
  });
}

export function disqualifyIn(results: readonly Result[], driver: Driver): void {
  for (const result of results) {
    if (!result.placed.includes(driver)) continue;
    result.placed = result.placed.filter((each) => each !== driver);
    result.disqualified.push(driver);
  }
}
