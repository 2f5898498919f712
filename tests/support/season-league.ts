// The evenings of a league in the random seasons, on the host and on a sheet of paper.

import { readFile } from "node:fs/promises";
import type { SessionEntry } from "../../contract/session-info";
import { inEnglish } from "../../desktop/host/language";
import { disqualified, driveRace, openLeagueHost } from "./league";
import { wrongTables } from "./season-complaints";
import { decide, disqualifyIn } from "./season-decisions";
import { openDesk, trackOf, type World } from "./season-desk";
import {
  type Car,
  change,
  type Driver,
  entryOf,
  firstNameOf,
  isKnown,
  newestNameOf,
  newGuest,
  newMembers,
} from "./season-members";
import {
  byHand,
  mendRounds,
  mendText,
  saveOldText,
  spoilText,
  voidStopped,
  writeRules,
} from "./season-operator";
import type { Race, Result } from "./season-sheet";
import type { RaceFate, RoundStory, SeasonStory } from "./season-story";

export type League = ReturnType<typeof openLeague>;

const CARS_BY_ROUND: readonly Car[] = ["gt", "cup", "prototype"];

/**
 * `spend` takes one evening at a time. Desk, members and guest outlive the call, so names, numbers
 * and results carry over to later evenings. `world` is shared more widely, and its host is read
 * from there each time because a restart replaces it.
 */
export function openLeague(world: World, id: number, story: SeasonStory) {
  const { classes } = story;
  const desk = openDesk(world, id, story);
  const { sheet, races, note, look } = desk;
  const members = newMembers();
  const guest = newGuest();

  // Changes come first because an event fixes its entries when it opens. If the first fate is
  // `byHand`, the whole evening is written down, one race per fate.
  async function spend(round: number, evening: RoundStory, fates: readonly RaceFate[]): Promise<void> {
    for (const each of evening.changes) change(members, each);
    // `races` also keeps those that no longer count, so the rules aren't written again once every
    // race is void.
    if (races.length === 0) await writeRules(desk);
    if (fates[0] === "byHand") await writeDown(round, evening, fates.length);
    else await raceTonight(round, evening, fates);
    check(`after round ${round}`);
    for (const deed of evening.deeds) {
      const decided = await decide(desk, deed);
      if (decided) check(decided);
    }
  }

  function check(when: string): void {
    note(when);
    // Before the first driven race there is nothing to compare. After an evening that was only
    // written down, `tonight` is still the last one driven.
    if (!desk.tonight || sheet.counting().length === 0) return;
    // The gap that `takeOut` leaves stays in the file, so from then on this one message is
    // expected.
    const isMissing = races.some(({ isTakenOut }) => isTakenOut);
    const said = world.host.problems().filter(({ code }) => code !== "season.raceMissing" || !isMissing);
    for (const wrong of wrongTables(world.host, desk.tonight, sheet)) desk.complain(`${when}: ${wrong}`);
    for (const text of said) desk.complain(`${when}, the panel says: ${inEnglish(text)}`);
  }

  // With ann, jim, ole as the finish, turn 1 gives jim, ole, ann. Unless two classes race, this
  // also sets the car on the shared drivers, overriding any change of car, so it must run before
  // their entries are made.
  function orderOf({ finish, hasGuest }: RoundStory, round: number, turn: number): Driver[] {
    const drivers = [...finish.slice(turn), ...finish.slice(0, turn)].map((name) => members[name]);
    if (classes !== "two") {
      // For "others", round 1 is driven in `cup`, round 2 in `prototype` and round 3 in `gt`.
      const car = classes === "one" ? "gt" : CARS_BY_ROUND[round % CARS_BY_ROUND.length]!;
      for (const driver of drivers) driver.car = car;
    }
    return hasGuest ? [...drivers, guest] : drivers;
  }

  // The sheet and the caller get the same `Result` objects, so a later disqualification or voiding
  // shows in both.
  function enter(race: Race, order: readonly Driver[]): Result[] {
    const tableOf = ({ car }: Driver) => (car === "guest" || classes === "two" ? car : "everybody");
    const results = [...new Set(order.map(tableOf))].map((table): Result => {
      const placed = order.filter((driver) => tableOf(driver) === table);
      return { race, table, placed, disqualified: [] };
    });
    races.push(race);
    sheet.results.push(...results);
    return results;
  }

  async function raceTonight(round: number, evening: RoundStory, fates: readonly RaceFate[]): Promise<void> {
    const { trouble, voidsLate, second } = evening;
    await look();
    const before = await readFile(desk.path(), "utf8");
    if (trouble === "brokenText") await spoilText(desk);
    // A stopped race forces a new event for the next one, whatever `second` says.
    const areInOneEvent = second !== "ownEvent" && !fates.includes("stopped");
    let event = openEvent(orderOf(evening, round, 0));
    for (const [turn, fate] of fates.entries()) {
      const order = orderOf(evening, round, turn);
      if (turn > 0 && !areInOneEvent) event = openEvent(order);
      await world.host.read(id);
      event.drive(round, order, fate, turn > 0 && areInOneEvent && second === "afterPenalty");
      await world.host.books.close();
      if (trouble !== "restart") continue;
      world.host = await openLeagueHost(world.folder);
      await world.host.read(id);
    }
    await look();
    // The text has to be readable again before `mendRounds` edits the season in it.
    if (trouble === "brokenText") await mendText(desk);
    if (trouble === "oldText") await saveOldText(desk, before);
    await mendRounds(desk);
    // Where voiding is late, a stopped race counts until an evening with a whole one, which then
    // voids those left from earlier evenings too.
    if (!voidsLate || fates.includes("whole")) await voidStopped(desk);
  }

  function openEvent(order: readonly Driver[]) {
    // Counted across all leagues and never 0, which marks races written by hand.
    const event = ++world.event;
    const drivers = order.toSorted((one, other) => one.number - other.number);
    const entries = new Map(drivers.map((driver) => [driver, entryOf(driver, event)]));
    const driven: SessionEntry[] = [];
    return {
      /** While it is on, the simulator may disqualify the first car in the race before. */
      drive(round: number, order: readonly Driver[], fate: RaceFate, isPenaltyLate: boolean): void {
        const decided = isPenaltyLate ? driven.map((session) => disqualified(session, 1)) : driven;
        const { results, again } = driveRace(world.host, {
          ...{ league: id, event, track: trackOf(round), entries: [...entries.values()] },
          order: order.map((driver) => entries.get(driver)!),
          before: [[...driven], decided],
          frameS: 1,
        });
        // `tonight` is still the previous race here, so this must precede its replacement below.
        // The one struck is the entrant with the lowest number, wherever he finished.
        if (isPenaltyLate) disqualifyIn(desk.tonight!.results, drivers[0]!);
        // Only now has the name been seen in a race, which `change` requires before it gives him
        // another.
        for (const { names, name } of drivers) if (names.at(-1) !== name) names.push(name);
        const race = { round, event, session: driven.push(results) - 1, isStopped: fate === "stopped" };
        note(`round ${round} at ${trackOf(round)} in event ${event}, race ${race.session}, ${fate}`);
        desk.tonight = { drivers, entries, results: enter(race, order), again };
      },
    };
  }

  async function writeDown(round: number, evening: RoundStory, count: number): Promise<void> {
    const { second, voidsLate } = evening;
    const written = Array.from({ length: count }, (_, session) => {
      // A namesake who hasn't raced yet is left out, and so is the guest. Somebody must remain,
      // since `byHand` reads the first result.
      const order = orderOf({ ...evening, hasGuest: false }, round, session).filter(isKnown);
      const results = enter({ round, event: 0, session, isStopped: false }, order);
      return byHand(results, voidsLate ? firstNameOf : newestNameOf);
    });
    await desk.edit((season) => {
      const next = season.races.findIndex((race) => race.round > round);
      // With rounds 1 and 3 in the file, round 2 goes between them for `ownEvent`. Otherwise it is
      // appended, out of order.
      season.races.splice(second === "ownEvent" && next >= 0 ? next : season.races.length, 0, ...written);
    });
  }

  return { spend };
}
