// What the simulator's document leaves out and pages want to show: countries as flags call them, and the season around the event.

import type { SessionInfoRecord } from "../../../contract/session-info";
import catalog from "../../../public/data/iracing-track-catalog.json";
import { normalizeASCII } from "../../../public/js/driver-format-core";
import { numberIn } from "../../../public/js/session-document";
import { raceToday } from "../results/championship";
import type { Season } from "../results/season";

type Venue = Pick<(typeof catalog)[number], "id" | "latitude" | "longitude">;

/** No official calendar can be had offline: the season is the rounds that the host has seen, and today's. */
export function completeWeekend(
  record: SessionInfoRecord,
  seasonOf: (record: SessionInfoRecord) => Season | undefined,
): SessionInfoRecord {
  const weekend = record.WeekendInfo;
  if (!weekend) return record;
  const country = catalog.find(({ id }) => id === weekend.TrackID)?.country;
  const TrackCountryName = country || weekend.TrackCountryName || weekend.TrackCountry;
  const known = { ...record, WeekendInfo: { ...weekend, TrackCountryName } };
  const season = seasonOf(known);
  if (!season) return known;
  const { round } = raceToday(season, known);
  Object.assign(known.WeekendInfo, {
    SeriesName: weekend["SeriesName"] || season.name,
    ...(numberIn(weekend.LeagueID) > 0 && { LeagueName: weekend["LeagueName"] || season.name }),
    RaceWeek: round - 1,
    SeasonSchedule: scheduleOf(season, known),
  });
  return known;
}

function scheduleOf(season: Season, record: SessionInfoRecord) {
  const today = raceToday(season, record);
  const rounds = new Map([...season.races, today].map((race) => [race.round, race]));
  // A calendar of tonight's venue alone says nothing.
  if (rounds.size < 2) return [];
  return [...rounds.values()]
    .sort((one, other) => one.round - other.round)
    .flatMap(({ round, track, country }) => {
      const venue = round === today.round ? venueToday(record) : venueOf(track, country);
      if (!venue) return [];
      const { id: trackId, latitude, longitude } = venue;
      return [{ raceWeek: round - 1, round, trackId, shortName: track, latitude, longitude }];
    });
}

function venueToday({ WeekendInfo = {} }: SessionInfoRecord): Venue {
  const { TrackID = 0, TrackLatitude, TrackLongitude } = WeekendInfo;
  const [latitude, longitude] = [TrackLatitude, TrackLongitude].map((text) =>
    Number.parseFloat(String(text)),
  );
  return { id: TrackID, latitude: latitude!, longitude: longitude! };
}

/** Seasons remember venues by the simulator's short names: "Spa" for the "Circuit de Spa-Francorchamps", "Montreal" for its town. */
function venueOf(track: string, country: string): Venue | undefined {
  const wanted = normalizeASCII(track).toLowerCase();
  if (!wanted) return undefined;
  const isIn = (text: string) => normalizeASCII(text).toLowerCase().includes(wanted);
  const there = catalog.filter((venue) => !country || venue.country === country);
  return there.find(({ name }) => isIn(name)) ?? there.find(({ place }) => isIn(place));
}
