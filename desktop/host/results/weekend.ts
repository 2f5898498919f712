// What the simulator's document leaves out and pages want to show: countries as flags call them, and the season around the event.

import type { SessionInfoRecord } from "../../../contract/session-info";
import catalog from "../../../public/data/iracing-track-catalog.json";
import { numberIn } from "../../../public/js/common/session-document";
import { raceToday } from "./race-today";
import { type Venue, venueOf } from "./rounds";
import type { Season } from "./season";

/** No official calendar can be had offline: the season is the rounds that its file names, those that the host has seen, and today's. */
export function completeWeekend(
  record: SessionInfoRecord,
  seasonOf: (record: SessionInfoRecord) => Season | undefined,
): SessionInfoRecord {
  const weekend = record.WeekendInfo;
  if (!weekend) return record;
  const country = catalog.find(({ id }) => id === weekend.TrackID)?.country;
  const TrackCountryName = country || weekend.TrackCountryName || weekend.TrackCountry;
  const isLeague = numberIn(weekend.LeagueID) > 0;
  // The simulator counts the weeks of a series, and calls every race of a league the first.
  const RaceWeek = isLeague ? undefined : weekend.RaceWeek;
  const known = { ...record, WeekendInfo: { ...weekend, TrackCountryName, RaceWeek } };
  const season = seasonOf(known);
  if (!season) return known;
  const { round } = raceToday(season, known);
  Object.assign(known.WeekendInfo, {
    SeriesName: weekend["SeriesName"] || season.name,
    ...(isLeague && { LeagueName: weekend["LeagueName"] || season.name }),
    RaceWeek: round - 1,
    SeasonSchedule: scheduleOf(season, known),
  });
  return known;
}

/** All rounds that are known, those to come included. */
function scheduleOf(season: Season, record: SessionInfoRecord) {
  const today = raceToday(season, record);
  const rounds = new Map(
    [...(season.calendar ?? []), ...season.races, today].map((race) => [race.round, race]),
  );
  // A calendar of tonight's venue alone says nothing.
  if (rounds.size < 2) return [];
  return [...rounds.values()]
    .sort((one, other) => one.round - other.round)
    .flatMap((planned) => {
      const { round, track } = planned;
      const venue = round === today.round ? venueToday(record) : venueOf(planned);
      if (!venue) return [];
      const { id: trackId, latitude, longitude } = venue;
      return [{ raceWeek: round - 1, round, trackId, shortName: track, latitude, longitude }];
    });
}

function venueToday({ WeekendInfo = {} }: SessionInfoRecord): Omit<Venue, "name"> {
  const { TrackID = 0, TrackLatitude, TrackLongitude } = WeekendInfo;
  return {
    id: TrackID,
    latitude: Number.parseFloat(String(TrackLatitude)),
    longitude: Number.parseFloat(String(TrackLongitude)),
  };
}
