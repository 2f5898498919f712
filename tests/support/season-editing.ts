// An operator who writes into his season's file while the host does, with any editor there is.

import { existsSync, readFileSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from "node:fs";

export interface WrittenSeason {
  name?: string;
  races: WrittenRace[];
}
export interface WrittenRace {
  event?: number;
  session?: number;
  round: number;
  track: string;
  drivers?: string[];
  classes?: { drivers: { name: string }[] }[];
}

/** What he changes before he saves, beside the season's name. */
export const EDITS = ["name", "result", "takeOut", "byHand"] as const;
/** Some editors write into the file itself, which is empty or half there for a moment. Others put a new one in its place. */
export const EDITORS = ["atOnce", "emptied", "half", "replaced", "movedAway"] as const;
/** Files from another PC bring their own, and so do folders that are the same on several. */
export const TIMES = ["now", "asBefore", "longAgo"] as const;

export interface Save {
  edit: (typeof EDITS)[number];
  editor: (typeof EDITORS)[number];
  time: (typeof TIMES)[number];
  /** As editors write it there. */
  isWindows: boolean;
}

/** Whom he puts into a result is known by that. */
export const GUEST = "Guest";

const LONG_AGO = new Date("2020-01-01");

export function createOperator(path: () => string) {
  /** As his editor has it. */
  let opened: string | undefined;
  let saves = 0;
  /** What is left of a save that has begun. */
  let rest: (() => void) | undefined;

  function open(): void {
    if (!rest && existsSync(path())) opened = readFileSync(path(), "utf8");
  }

  function finish(): void {
    rest?.();
    rest = undefined;
  }

  function edited(season: WrittenSeason, edit: Save["edit"]): WrittenSeason {
    // Always as long, so that nobody sees by its size that the file has changed.
    const number = 100 + saves++;
    const driven = season.races.filter(({ event }) => event);
    const race = driven[number % driven.length];
    if (edit === "result") race?.classes?.[0]?.drivers.push({ name: `${GUEST} ${number}` });
    const races = season.races.filter((each) => edit !== "takeOut" || each !== race);
    if (edit === "byHand") races.push({ round: number, track: "Imola", drivers: [`Reserve ${number}`] });
    return { ...season, name: `Cup ${number}`, races };
  }

  function write(text: string, time: Save["time"]): void {
    const before = existsSync(path()) ? statSync(path()).mtime : LONG_AGO;
    writeFileSync(path(), text);
    if (time !== "now") utimesSync(path(), LONG_AGO, time === "asBefore" ? before : LONG_AGO);
  }

  return {
    open,
    /** What he has in his file from now on, or nothing where there is none yet. */
    save({ edit, editor, time, isWindows }: Save): WrittenSeason | undefined {
      if (opened === undefined) open();
      if (rest || opened === undefined) return undefined;
      const season = edited(JSON.parse(withoutMark(opened)), edit);
      const text = JSON.stringify(season, null, 2);
      const now = isWindows ? `\uFEFF${text.replaceAll("\n", "\r\n")}` : text;
      opened = now;
      rest = () => write(now, time);
      if (editor === "emptied") writeFileSync(path(), "");
      if (editor === "half") writeFileSync(path(), now.slice(0, now.length / 2));
      if (editor === "movedAway") rmSync(path(), { force: true });
      if (editor === "atOnce") finish();
      if (editor === "replaced") {
        writeFileSync(`${path()}~`, now);
        renameSync(`${path()}~`, path());
        rest = undefined;
      }
      return season;
    },
    finish,
  };
}

/** Editors on Windows begin a file with one. */
export function withoutMark(text: string): string {
  return text.replace("\uFEFF", "");
}
