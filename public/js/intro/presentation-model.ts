// Makes the record that the film is drawn from. A session may have more corners, rounds or letters than the film has room for:
// they are shortened here, since a fault in the record costs the whole film.

import {
  CALENDAR_NAME_LIMIT,
  type CalendarEntry,
  FIGURE_VALUE_LIMIT,
  GENERATED_TERRAIN,
  type IntroModel,
  type IntroTrackGeometry,
  MOST_ROUNDS,
  MOST_TURNS,
  SHORT_TEXT_LIMIT,
  TEXT_LIMIT,
  validateModel,
} from "../../broadcast/intro/model";
import { marqueFontText, normalizeASCII } from "../driver-format-core";
import type { TrackGeometry } from "../track-geometry";
import { type IntroSessionModel, UNKNOWN } from "./session-model";

/** Instead of "--", which would stand there in letters as high as a house. */
const NO_SERIES = "RACE WEEKEND";
const NO_CIRCUIT = "CIRCUIT";
const NO_COUNTRY = "INTERNATIONAL";
/** The record takes no higher one. */
const HIGHEST_ROUND = 999;

type OutlineSamples = Pick<TrackGeometry, "points" | "corners" | "sectors">;

export function introPresentationModel(
  session: IntroSessionModel,
  geometry: OutlineSamples | null,
  { logo = null, flag = null }: { logo?: string | null; flag?: string | null } = {},
): IntroModel {
  const trackName = displayText(session.trackName, NO_CIRCUIT);
  const shortName = displayText(session.trackShortName || session.trackName, NO_CIRCUIT, SHORT_TEXT_LIMIT);
  const sectors = geometry?.sectors?.map(({ lapPct }) => lapPct);
  const lengths = `${session.distance} / ${session.distanceMiles}`;
  return validateModel({
    series: { name: displayText(session.seriesName, NO_SERIES), logo },
    event: {
      title: trackName,
      round: session.round !== null && session.round > HIGHEST_ROUND ? null : session.round,
      year: session.year,
    },
    branding: { partners: [] },
    track: {
      id: session.trackId,
      name: trackName,
      shortName,
      locationName: normalizeASCII(displayText(session.city || session.trackShortName, NO_CIRCUIT)),
      country: displayText(session.country, NO_COUNTRY, SHORT_TEXT_LIMIT),
      flag,
      latitude: session.hasCoordinates ? session.latitude : null,
      longitude: session.hasCoordinates ? session.longitude : null,
      terrain: GENERATED_TERRAIN,
      geometry: geometry && outlineOf(geometry),
      turnCount: Math.min(MOST_TURNS, session.turns),
      sectors: sectors ?? [0, 1 / 3, 2 / 3],
      zones: [],
      zoneLabel: "DRS ZONES",
      detection: null,
      stats: [
        figure(session.primaryMetricLabel, session.primaryMetricValue),
        figure("TRACK LENGTH", lengths),
        figure("ALTITUDE", session.altitude.replace(/ M$/, " METRES")),
      ],
      history: [],
    },
    calendar: calendarOf(session),
  });
}

function outlineOf({ points, corners }: OutlineSamples): IntroTrackGeometry | null {
  if (points.length === 0) return null;
  return {
    points: points.map(({ sourceX, sourceY }) => [sourceX, sourceY]),
    arc: points.map((_, i) => i / points.length),
    corners: corners.map(({ index, label }) => ({ at: index / points.length, label })),
  };
}

/** Of a season that is too long, the rounds up to today's. */
function calendarOf({ schedule, round: today }: IntroSessionModel): CalendarEntry[] {
  const entries = schedule.map(({ trackId, round, shortName, latitude, longitude }, i) => ({
    id: `${trackId}-${round}-${i}`,
    name: displayText(shortName, UNKNOWN, CALENDAR_NAME_LIMIT),
    latitude,
    longitude,
    selected: round === today,
  }));
  const end = Math.max(MOST_ROUNDS, entries.findIndex(({ selected }) => selected) + 1);
  return entries.slice(end - MOST_ROUNDS, end);
}

function figure(label: string, value: string) {
  return { label: displayText(label), value: displayText(value, UNKNOWN, FIGURE_VALUE_LIMIT) };
}

function displayText(value: unknown, fallback = UNKNOWN, limit = TEXT_LIMIT): string {
  const text = marqueFontText(value).replace(/\s+/g, " ").trim();
  return text.slice(0, limit).trim() || fallback;
}
