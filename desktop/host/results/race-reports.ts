// How a race that the simulator reports goes into a season's file, into which the operator writes too. It reports a race more than once,
// and he may save a text that he has opened long ago: whatever differs in the file from what the host has written there is his, and stays.
// All else is as it was last reported.

import { nextRound } from "./rounds";
import { findRace, isSameRace, type Season, type SeasonRace, withRace } from "./season";
import { classesText, markOf, type ReadSeason, readSeason, textWithRace } from "./season-file";

export interface RaceReports {
  /** Driven, and not in the file yet. */
  waiting: readonly SeasonRace[];
  /** The season's races as they went into it. Whoever takes one out without knowing finds it here. */
  reported: readonly SeasonRace[];
}

export const NO_REPORTS: RaceReports = { waiting: [], reported: [] };

/** For as long as they aren't in its text. */
export function withWaiting(season: Season, reports: RaceReports): Season {
  return reports.waiting.reduce((now, race) => {
    const taken = takenInto(now, race, reports);
    return taken ? withRace(now, taken) : now;
  }, season);
}

/** A season's text as it has to be, and what it says then. */
export function renewed(text: string, reports: RaceReports): ReadSeason & { text: string } {
  const { waiting, reported } = reports;
  let now = { ...readSeason(text), text };
  for (const race of [...without(reported, waiting), ...waiting]) {
    const taken = takenInto(now.season, race, reports);
    if (!taken || taken === findRace(now.season, race)) continue;
    const written = textWithRace(now.text, taken, markOf(race));
    now = { ...readSeason(written), text: written };
  }
  return now;
}

/** Once these are in the file. */
export function reportsAfter({ waiting, reported }: RaceReports, races: readonly SeasonRace[]): RaceReports {
  return {
    waiting: waiting.filter((race) => !races.includes(race)),
    reported: [...without(reported, races), ...races],
  };
}

/** Those that the others have no newer result of. */
export function without(races: readonly SeasonRace[], others: readonly SeasonRace[]): SeasonRace[] {
  return races.filter((race) => !others.some((each) => isSameRace(each, race)));
}

/** As it belongs into the season, or nothing where the operator has taken it out. */
function takenInto(season: Season, race: SeasonRace, { reported }: RaceReports): SeasonRace | undefined {
  const known = findRace(season, race);
  const before = reported.find((each) => isSameRace(each, race));
  if (!known) return before ? undefined : numbered(race, season);
  const isUntouched = season.untouched?.includes(known);
  const isNewest = classesText(known) === classesText(race);
  if (isUntouched && isNewest) return known;
  // The copies of the races that were reported have no marks, and people put them back from there.
  const isAsReported = isNewest || (before && classesText(known) === classesText(before));
  return isUntouched || isAsReported ? { ...known, classes: race.classes } : known;
}

/** The season may have been unreadable when the race was driven. */
function numbered(race: SeasonRace, season: Season): SeasonRace {
  return race.round > 0 ? race : { ...race, round: nextRound(season, race) };
}
