// What the operator of a league writes into the season's file, rightly or not.

import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { WrittenRace, WrittenSeason } from "./league";
import { type Desk, trackOf } from "./season-desk";
import { CARS, type Driver } from "./season-members";
import { isRace, type Result } from "./season-sheet";

export async function writeRules({ story, calendar, look, edit }: Desk): Promise<void> {
  await look();
  const { countedRounds } = story;
  await edit((season) => void Object.assign(season, { countedRounds, calendar }));
}

/** An editor saved half of its text. */
export async function spoilText({ path }: Desk): Promise<void> {
  const text = await readFile(path(), "utf8");
  await writeFile(path(), text.trimEnd().slice(0, -1));
}

export async function mendText(desk: Desk): Promise<void> {
  mustBeNamed(desk, "that the file can't be read");
  await writeFile(desk.path(), `${await readFile(desk.path(), "utf8")}}\n`);
  await desk.look();
}

/** It was opened before the race. The copy has what is missing then. */
export async function saveOldText(desk: Desk, text: string): Promise<void> {
  const { world, id, path, look, edit } = desk;
  await writeFile(path(), text);
  await look();
  mustBeNamed(desk, "that a race is missing");
  const copy = join(world.folder, "seasons", "reported", `league-${id}-3.json`);
  const lost = JSON.parse(await readFile(copy, "utf8")) as WrittenSeason;
  const tonight = lost.races.at(-1)!.date;
  await edit((season) => void season.races.push(...lost.races.filter(({ date }) => date === tonight)));
}

function mustBeNamed({ world, complain }: Desk, what: string): void {
  if (world.host.problems().length === 0) complain(`nobody says ${what}`);
}

/** Nobody but him can know the rounds of a league without a calendar. Of others, the panel has to ask for them. */
export async function mendRounds({ world, story, races, edit }: Desk): Promise<void> {
  if (story.hasCalendar && world.host.problems().length === 0) return;
  await edit((season) => {
    for (const written of season.races)
      written.round = races.find((race) => isRace(race)(written))?.round ?? written.round;
  });
}

export async function voidStopped({ sheet, edit }: Desk): Promise<void> {
  const stopped = sheet.counting().filter(({ race }) => race.isStopped);
  if (stopped.length === 0) return;
  for (const result of stopped) result.isVoid = true;
  await edit((season) => {
    for (const { race } of stopped) Object.assign(season.races.find(isRace(race))!, { void: true });
  });
}

/** As people call them. */
const CLASS_NAMES: Readonly<Partial<Record<string, string>>> = { gt: "GT", prototype: "lmp2" };

/** With names alone, and with classes only where there are several. */
export function byHand(results: readonly Result[], nameOf: (driver: Driver) => string): WrittenRace {
  const { round } = results[0]!.race;
  const classes = results.map(({ table, placed, disqualified }) => ({
    name: CLASS_NAMES[table] ?? CARS.guest.CarClassShortName,
    drivers: [
      ...placed.map((driver) => nameOf(driver).toUpperCase()),
      ...disqualified.map((driver) => ({ name: nameOf(driver), result: "DSQ" })),
    ],
  }));
  const isOnlyClass = results[0]!.table === "everybody";
  const written = isOnlyClass ? { drivers: classes[0]!.drivers } : { classes };
  return { round, track: trackOf(round), ...written } as WrittenRace;
}
