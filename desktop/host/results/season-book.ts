// One season and its file. The operator writes into that file too, at any time: what he changes counts at once, and a race that has
// just been driven is added to his text. While the text can't be read, new races wait in a file beside it.

import { readFileSync, statSync } from "node:fs";
import { rm } from "node:fs/promises";
import type { PanelText } from "../../../contract/panel-text";
import { replaceFile } from "../saved-file";
import { nextRound } from "./rounds";
import { isSameRace, type Season, type SeasonRace, withRace } from "./season";
import { EMPTY_SEASON, raceText, readSeason, textWithRace } from "./season-file";
import { decodeWritten, lineAt, WrittenFault } from "./written-json";

export interface SeasonBook {
  /** Nothing while its file has never been readable: any table would be false. */
  season(): Season | undefined;
  /** A race without a round gets the next one. */
  enter(race: SeasonRace): void;
  /** What the operator has to mend in the file. */
  readonly problem: PanelText | null;
  /** Writes what is not on disk yet, and rejects when it can't. */
  close(): Promise<void>;
}

/** How often the file is looked at. */
const LOOK_MS = 1000;
/** A full disk may have room again. */
const TRY_AGAIN_MS = 30_000;

export function openSeasonBook(
  path: string,
  { best, log }: { best: Season["best"]; log(line: string): void },
): SeasonBook {
  const waitingPath = path.replace(/\.json$/, ".waiting.json");
  let season: Season | undefined;
  let problem: PanelText | null = null;
  let version: string | undefined;
  let lookedAt = Number.NEGATIVE_INFINITY;
  /** Driven, and not in the file yet. */
  let waiting = readWaiting();
  let entered = "";
  let triedAt = Number.NEGATIVE_INFINITY;
  let writing = Promise.resolve();
  let failure: Error | undefined;

  function readWaiting(): readonly SeasonRace[] {
    try {
      return readSeason(readText(waitingPath)).season.races;
    } catch {
      return [];
    }
  }

  function lookAtFile(): void {
    if (performance.now() - lookedAt < LOOK_MS) return;
    const isChanged = readFile();
    if (waiting.length > 0 && (isChanged || performance.now() - triedAt > TRY_AGAIN_MS)) saveSoon();
  }

  /** False while nobody has changed the file. */
  function readFile(): boolean {
    lookedAt = performance.now();
    const before = version;
    let text = "";
    try {
      const { mtimeMs, size } = statSync(path, { throwIfNoEntry: false }) ?? {};
      // The operator finds it, and can write into it before the first race.
      if (version === undefined && size === undefined) saveSoon();
      version = `${mtimeMs} ${size}`;
      if (version === before) return false;
      text = readText(path);
      const { season: now, remarks } = readSeason(text);
      season = { ...now, best };
      setProblem(remarks[0] ? problemIn(text, remarks[0], "season.remark") : null);
    } catch (error) {
      setProblem(problemIn(text, error as Error, season ? "season.asBefore" : "season.notReadable"));
    }
    return true;
  }

  function problemIn(text: string, error: Error, code: string): PanelText {
    if (!(error instanceof WrittenFault)) {
      return { code: "season.notOpened", params: { file: path, reason: error.message } };
    }
    return { code, params: { file: path, line: lineAt(text, error.from), fault: error.reason } };
  }

  function setProblem(now: PanelText | null): void {
    const isNews = JSON.stringify(now) !== JSON.stringify(problem);
    problem = now;
    if (now && isNews) log(`There is a mistake in ${path}. The control panel says what is wrong.`);
  }

  function saveSoon(): void {
    triedAt = performance.now();
    writing = writing.then(write);
  }

  async function write(): Promise<void> {
    const races = waiting;
    try {
      // Whatever the operator has written by now stays in it.
      await replaceFile(path, races.reduce(withNext, readText(path)));
      waiting = waiting.filter((race) => !races.includes(race));
      readFile();
      await rm(waitingPath, { force: true });
      failure = undefined;
    } catch (error) {
      if (!(error instanceof WrittenFault)) reportFailure(error as Error);
      if (races.length === 0) return;
      await replaceFile(waitingPath, races.reduce(textWithRace, EMPTY_SEASON)).catch(reportFailure);
    }
  }

  function reportFailure(error: Error): void {
    if (error.message !== failure?.message) log(`The season's results could not be saved: ${error.message}`);
    failure = error;
  }

  return {
    season() {
      lookAtFile();
      return season && waiting.reduce(withNumbered, season);
    },
    enter(race) {
      lookAtFile();
      const text = raceText(race);
      const known = season?.races.find((each) => isSameRace(each, race));
      // What the operator has mended in it since stays as it is.
      if (text === entered || (known && raceText(known) === text)) return;
      entered = text;
      waiting = [...waiting.filter((each) => !isSameRace(each, race)), race];
      saveSoon();
    },
    get problem() {
      lookAtFile();
      return problem;
    },
    async close() {
      await writing;
      if (waiting.length > 0 || failure) await write();
      if (failure) throw failure;
    },
  };
}

function withNext(text: string, race: SeasonRace): string {
  return textWithRace(text, numbered(race, readSeason(text).season));
}

function withNumbered(season: Season, race: SeasonRace): Season {
  return withRace(season, numbered(race, season));
}

/** The season may have been unreadable when the race was driven. */
function numbered(race: SeasonRace, season: Season): SeasonRace {
  if (race.round > 0) return race;
  const known = season.races.find((each) => isSameRace(each, race));
  return { ...race, round: known?.round ?? nextRound(season, race) };
}

function readText(path: string): string {
  try {
    return decodeWritten(readFileSync(path));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return EMPTY_SEASON;
    throw error;
  }
}
