// The loaded event as a round of its season, before anybody has driven it.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { numberIn } from "../../../public/js/common/session-document";
import { today } from "../../../public/js/common/wall-clock";
import { eveningOf, nextRound } from "./rounds";
import { findRace, type Season, type SeasonRace } from "./season";
import { eventOf, isSeries } from "./season-books";

/** One of its races, or any. Without the season, the round of a league isn't known, and 0. */
export function raceToday(
  season: Season | undefined,
  session: SessionInfoRecord,
  sessionNum?: number,
): SeasonRace {
  const weekend = session.WeekendInfo ?? {};
  const race: SeasonRace = {
    event: eventOf(session),
    session: sessionNum,
    round: isSeries(session) ? (numberIn(weekend.RaceWeek) || 0) + 1 : 0,
    track: String(weekend.TrackDisplayShortName || weekend.TrackDisplayName || ""),
    country: String(weekend.TrackCountryName ?? ""),
    date: eveningOf(today()),
    classes: [],
  };
  if (!season) return race;
  const ofEvent = [...season.races, ...(season.voided ?? [])].find(
    ({ event }) => event > 0 && event === race.event,
  );
  const { worth } = findRace(season, race) ?? {};
  return { ...race, worth, round: ofEvent?.round ?? (race.round || nextRound(season, race)) };
}
