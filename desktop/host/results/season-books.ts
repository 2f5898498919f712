// The books of the season to which the loaded event belongs: one readable file each in the data folder. A simulator that makes
// up its weekend brings a season of its own, and then no file is read or written.

import { readFileSync, renameSync } from "node:fs";
import { join } from "node:path";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { numberIn } from "../../../public/js/session-document";
import { asideOf, createSavedFile, type SavedFile } from "../saved-file";
import { BEST_WEEKS } from "./points";
import { type Season, type SeasonRace, withRace } from "./season";
import { readSeason, seasonText } from "./season-file";

export interface SeasonBooks {
  /** Nothing for an event that belongs to none. */
  seasonOf(session: SessionInfoRecord): Season | undefined;
  /** A race of the loaded event, with its newest result. */
  enter(session: SessionInfoRecord, race: SeasonRace): void;
  /** Writes what is not on disk yet. */
  close(): Promise<void>;
}

interface Book {
  season: Season;
  file: SavedFile;
}

export function openSeasonBooks(
  simulated: Season | undefined,
  dataFolder: string,
  log: (line: string) => void,
): SeasonBooks {
  return simulated ? openSimulatedSeason(simulated) : openSeasonFiles(dataFolder, log);
}

function openSeasonFiles(dataFolder: string, log: (line: string) => void): SeasonBooks {
  const books = new Map<string, Book | undefined>();

  function bookOf(session: SessionInfoRecord): Book | undefined {
    const name = seasonNameOf(session);
    if (name === undefined) return undefined;
    if (!books.has(name)) books.set(name, openBook(name));
    return books.get(name);
  }

  function openBook(name: string): Book | undefined {
    const path = join(dataFolder, "seasons", `${name}.json`);
    const found = readFile(path, log);
    if (!found) return undefined;
    const best = name.startsWith("series") ? BEST_WEEKS : undefined;
    const book: Book = {
      season: { ...found, best },
      file: createSavedFile(
        path,
        () => seasonText(book.season),
        (reason) => log(`The season's results could not be saved: ${reason}`),
      ),
    };
    return book;
  }

  return {
    seasonOf: (session) => bookOf(session)?.season,
    enter(session, race) {
      const book = bookOf(session);
      if (!book) return;
      const textOf = (races: readonly SeasonRace[]) => seasonText({ name: "", races });
      const known = book.season.races.filter(({ event }) => event === race.event);
      if (textOf(known) === textOf([race])) return;
      book.season = withRace(book.season, race);
      void book.file.save();
    },
    async close() {
      await Promise.all([...books.values()].map((book) => book?.file.close()));
    },
  };
}

/** A made-up season begins afresh with each weekend. */
function openSimulatedSeason(before: Season): SeasonBooks {
  let season = before;
  let event: unknown;
  function seasonOf({ WeekendInfo }: SessionInfoRecord): Season {
    if (WeekendInfo?.SubSessionID !== event) season = before;
    event = WeekendInfo?.SubSessionID;
    return season;
  }
  return {
    seasonOf,
    enter(session, race) {
      season = withRace(seasonOf(session), race);
    },
    async close() {},
  };
}

/** Saved replays, offline races and single events belong to no season. */
function seasonNameOf({ WeekendInfo = {} }: SessionInfoRecord): string | undefined {
  if (WeekendInfo.SimMode === "replay" || !(numberIn(WeekendInfo.SubSessionID) > 0)) return undefined;
  const [league, series, season] = [WeekendInfo.LeagueID, WeekendInfo.SeriesID, WeekendInfo.SeasonID].map(
    (id) => Math.max(0, Math.trunc(numberIn(id) || 0)),
  );
  if (league) return `league-${league}-${season}`;
  return series ? `series-${series}-${season}` : undefined;
}

/**
 * Nothing when there is a file that can't be opened or, damaged, be kept aside: it would be taken for an empty one and
 * overwritten.
 */
function readFile(path: string, log: (line: string) => void): Season | undefined {
  const fresh: Season = { name: "", races: [] };
  try {
    const text = readFileSync(path, "utf8");
    try {
      return readSeason(JSON.parse(text));
    } catch (error) {
      const aside = asideOf(path);
      renameSync(path, aside);
      log(`The season in ${path} can't be read: ${(error as Error).message} The file is kept as ${aside}.`);
      return fresh;
    }
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === "ENOENT") return fresh;
    log(`The season can't be read: ${message}`);
    return undefined;
  }
}
