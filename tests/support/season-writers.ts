// Evenings of a league on which host and operator write into one file: he saves at any moment, also a text that he has had open for weeks,
// the disk refuses, and the host is killed between any two of its steps.

import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { vi } from "vitest";
import type { SeasonRace } from "../../desktop/host/results/season";
import { openSeasonBooks } from "../../desktop/host/results/season-books";
import { readSeason } from "../../desktop/host/results/season-file";
import { disk, type Trouble } from "./failing-disk";
import { createOperator, type Save, type WrittenRace, type WrittenSeason } from "./season-editing";

export type Deed =
  /** The simulator has a new result of the evening's first or second race. */
  | { race: number; order: number }
  | { trouble: Trouble | undefined }
  | { save: Save }
  | "open"
  /** Some editors are not done with saving at once. */
  | "finish"
  | "kill";

export interface Evening {
  /** Each after so many of the host's steps on disk. */
  moments: readonly { after: number; deed: Deed }[];
  /** While no host runs. */
  later: readonly Deed[];
}

/** What whoever looks finds once all have calmed down. */
export interface Outcome {
  text: string;
  /** Races that the host keeps beside it. */
  copy: readonly AnyRace[];
  isWaiting: boolean;
  isToldOfLostRace: boolean;
  /** The newest of each race. */
  reports: readonly SeasonRace[];
  /** What the operator has saved last. */
  saved: WrittenSeason | undefined;
  /** Has stood in the file while he saved. */
  hasStood(race: AnyRace): boolean;
}

export type AnyRace = WrittenRace | SeasonRace;

export const isRace = (one: AnyRace) => (other: AnyRace) =>
  one.event === other.event && one.session === other.session;

const ORDERS = ["Ann Bo Cy", "Ann Cy Bo", "Cy Ann Bo", "Cy Bo Ann", "Bo Ann Cy"];
const TRACKS = ["Spa", "Monza", "Suzuka"];

/** Longer than the host tries anything. */
const CALM_S = 6;

function raceOf(event: number, session: number, order: number): SeasonRace {
  const drivers = ORDERS[order % ORDERS.length]!.split(" ").map((name) => ({
    ...{ customerId: name.charCodeAt(0), name, country: "Brazil", division: 2 },
    ...{ carNumber: "07", car: "", carDesign: "" },
  }));
  const track = TRACKS[event % TRACKS.length]!;
  const date = `2026-09-${10 + event}`;
  return {
    event,
    session,
    round: event,
    track,
    country: "",
    date,
    classes: [{ id: 1, name: "GT", drivers }],
  };
}

/** Needs a clock that stands still, and `failing-disk.ts` below the host. */
export async function playEvenings(
  evenings: readonly Evening[],
  check: (outcome: Outcome) => void,
): Promise<void> {
  const folders: string[] = [];
  const newFolder = () => {
    folders.push(mkdtempSync(join(tmpdir(), "tarvel-writers-")));
    return folders.at(-1)!;
  };
  Object.assign(disk, { folder: newFolder(), trouble: undefined, random: () => 0.5 });
  const inSeasons = (...names: string[]) => join(disk.folder, "seasons", ...names);
  const path = () => inSeasons("league-77-5.json");
  mkdirSync(inSeasons());

  let event = 0;
  const session = () => ({ WeekendInfo: { LeagueID: 77, SeasonID: 5, SubSessionID: event } });
  const openBooks = () => openSeasonBooks(undefined, disk.folder, () => {});
  let books = openBooks();
  let reports: readonly SeasonRace[] = [];
  const operator = createOperator(path);
  let saved: WrittenSeason | undefined;
  const stood: AnyRace[] = [];

  function racesIn(file: string): readonly AnyRace[] {
    try {
      return readSeason(readFileSync(file, "utf8")).season.races;
    } catch {
      return [];
    }
  }

  function report(race: SeasonRace): void {
    reports = [...reports.filter((each) => !isRace(race)(each)), race];
    books.enter(session(), race);
  }

  function finish(): void {
    stood.push(...racesIn(path()));
    operator.finish();
  }

  /** The old host goes on where nobody looks. */
  function kill(): void {
    const copy = newFolder();
    cpSync(disk.folder, copy, { recursive: true });
    disk.folder = copy;
    books = openBooks();
  }

  function happen(deed: Deed): void {
    if (deed === "open") operator.open();
    else if (deed === "finish") finish();
    else if (deed === "kill") kill();
    else if ("trouble" in deed) disk.trouble = deed.trouble;
    else if ("race" in deed) report(raceOf(event, deed.race, deed.order));
    else {
      stood.push(...racesIn(path()));
      saved = operator.save(deed.save) ?? saved;
    }
  }

  async function passSecond(): Promise<void> {
    vi.advanceTimersByTime(1001);
    books.seasonOf(session());
    for (let quiet = 0; quiet < 4; quiet = disk.running > 0 ? 0 : quiet + 1)
      await new Promise((resolve) => setImmediate(resolve));
  }

  async function passMoments(moments: Evening["moments"]): Promise<void> {
    let [next, ...others] = moments;
    let steps = 0;
    disk.onStep = (name) => {
      // Between the host's last look and this one nobody can come: no system has a single step for both.
      if (!next || name === "rename" || steps++ < next.after) return;
      const { deed } = next;
      [next, ...others] = others;
      steps = 0;
      happen(deed);
    };
    while (next) await passSecond();
    disk.onStep = undefined;
  }

  async function calmDown(): Promise<void> {
    disk.trouble = undefined;
    finish();
    for (let seconds = 0; seconds < CALM_S; seconds++) {
      // The simulator still has its document, also for a host that is new.
      for (const race of reports) if (race.event === event) books.enter(session(), race);
      await passSecond();
    }
  }

  try {
    // On the last one, nobody races any more.
    for (const { moments, later } of [...evenings, { moments: [], later: [] }]) {
      event++;
      books = openBooks();
      await passMoments(moments);
      await calmDown();
      check({
        text: readFileSync(path(), "utf8"),
        copy: racesIn(inSeasons("reported", "league-77-5.json")),
        isWaiting: existsSync(inSeasons("league-77-5.waiting.json")),
        isToldOfLostRace: books.lostRaceOf(session()) !== null,
        ...{ reports, saved, hasStood: (race) => stood.some(isRace(race)) },
      });
      await books.close();
      for (const deed of later) happen(deed);
      finish();
    }
  } finally {
    Object.assign(disk, { folder: "none", trouble: undefined, onStep: undefined });
    for (const folder of folders) rmSync(folder, { recursive: true, force: true });
  }
}
