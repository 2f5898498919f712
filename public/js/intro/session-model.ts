// Everything that the film tells about the session, read from the simulator's document. What the simulator does not say is "--"
// or empty, and never an error.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { listIn, numberIn } from "../common/session-document";
import { today } from "../common/wall-clock";
import { withVersion } from "../tower/logo-source";
import { splitTitleByMeasure } from "./title-layout";
import { type AvailableTyre, availableTyres } from "./tyre-model";

export const UNKNOWN = "--";

export interface IntroSessionModel {
  seriesId: number;
  tyres: AvailableTyre[];
  sessionName: string;
  leagueId: number;
  seriesName: string;
  seriesLogo: string;
  year: number;
  trackId: number;
  trackName: string;
  trackShortName: string;
  round: number | null;
  laps: string;
  distance: string;
  distanceMiles: string;
  altitude: string;
  turns: number;
  /** The race's length, or the circuit's corners when nobody knows it. */
  primaryMetricLabel: string;
  primaryMetricValue: string;
  latitude: number | null;
  longitude: number | null;
  hasCoordinates: boolean;
  city: string;
  country: string;
  place: string;
  officialSeason: boolean;
  schedule: readonly ScheduledRound[];
}

interface ScheduledRound {
  /** Counted from 0. */
  raceWeek: number;
  round: number;
  trackId: number;
  shortName: string;
  latitude: number;
  longitude: number;
  raceLaps: number;
  raceTimeMinutes: number;
}

export interface SessionMoment {
  year?: unknown;
  sessionMode?: unknown;
  sessionNum?: unknown;
  /** Seconds. */
  sessionTimeTotal?: unknown;
}

type Fields = Record<string, unknown>;

/** From here on the simulator means that there is no limit. */
const UNLIMITED_LAPS = 32_767;
const MILES_IN_KM = 0.621371;

export function buildIntroSessionModel(
  sessionInfo: SessionInfoRecord = {},
  { year, sessionMode, sessionNum, sessionTimeTotal }: SessionMoment = {},
): IntroSessionModel {
  const weekend: Fields = sessionInfo.WeekendInfo ?? {};
  const seriesId = Math.round(numberIn(weekend["SeriesID"]) || 0);
  const leagueId = wholeIn(weekend["LeagueID"]);
  const turns = wholeIn(weekend["TrackNumTurns"]);
  const mode = textIn(sessionMode).toUpperCase();
  const week = currentScheduleWeek(weekend);
  const raceWeek = finiteNumber(weekend["RaceWeek"]);
  const length = [weekend["TrackLengthOfficial"], weekend["TrackLength"]].find((each) => textIn(each));
  const latitude = finiteNumber(weekend["TrackLatitude"]);
  const longitude = finiteNumber(weekend["TrackLongitude"]);
  const [city, country] = [textIn(weekend["TrackCity"]), textIn(weekend["TrackCountryName"])];
  const schedule = seasonSchedule(weekend);

  const race = raceSession(sessionInfo);
  const raceLaps = normalizeLaps(valueAt(race?.session, "SessionLaps", race?.index ?? 0));
  const laps = raceLaps === UNKNOWN ? normalizeLaps(week?.["raceLaps"]) : raceLaps;
  const minutesOf = (seconds: unknown) => (finiteNumber(seconds) ?? 0) / 60;
  const minutes = [
    minutesOf(valueAt(race?.session, "SessionTime", race?.index ?? 0)),
    /RACE|HEAT/.test(mode) ? minutesOf(sessionTimeTotal) : 0,
    finiteNumber(week?.["raceTimeMinutes"]) ?? 0,
  ].find((each) => each > 0);

  return Object.freeze({
    seriesId,
    tyres: availableTyres(sessionInfo),
    sessionName: mode || selectedSessionType(sessionInfo, sessionNum),
    leagueId,
    seriesName: textIn(weekend["SeriesName"]),
    seriesLogo: logoAddress(weekend, leagueId, seriesId),
    year: Number(year) || today().getFullYear(),
    trackId: Math.round(numberIn(weekend["TrackID"]) || 0),
    trackName: normalizeTrackDisplayName(weekend["TrackDisplayName"]),
    trackShortName:
      ["TrackDisplayShortName", "TrackDisplayName", "TrackName", "trackName"]
        .map((key) => textIn(weekend[key]))
        .find(Boolean) ?? "",
    round: raceWeek === null || raceWeek < 0 || isOneOff(weekend) ? null : Math.round(raceWeek) + 1,
    laps,
    distance: cleanUnit(length, "KM", 3),
    distanceMiles: cleanUnit((finiteNumber(length) ?? Number.NaN) * MILES_IN_KM, "MILES", 2),
    altitude: cleanUnit(weekend["TrackAltitude"], "M"),
    turns,
    ...primaryMetric(laps, minutes, turns),
    latitude,
    longitude,
    hasCoordinates: isOnEarth(latitude, longitude),
    city,
    country,
    place: [...new Set([city, textIn(weekend["TrackState"]), country])].filter(Boolean).join(", "),
    officialSeason: schedule.length > 0,
    schedule,
  });
}

/** Without the simulator's "[Legacy]" and the year of the scan. */
export function normalizeTrackDisplayName(value: unknown): string {
  return String(value ?? "")
    .replace(/\[\s*legacy\s*\]\s*/gi, "")
    .replace(/\s*-\s*(?:19|20)\d\d\b/g, "")
    .replace(/\s+/g, " ")
    .trim();
}

/** On lines of about as many characters. */
export function splitBalancedTitle(text: unknown): string[] {
  return splitTitleByMeasure(text);
}

function primaryMetric(laps: string, minutes: number | undefined, turns: number) {
  if (laps !== UNKNOWN) return { primaryMetricLabel: "RACE LAPS", primaryMetricValue: laps };
  if (minutes) return { primaryMetricLabel: "RACE TIME", primaryMetricValue: formatDurationMinutes(minutes) };
  return { primaryMetricLabel: "TURNS", primaryMetricValue: turns > 0 ? String(turns) : UNKNOWN };
}

/** A hosted race belongs to no season, and the simulator still counts its weeks from 0. */
function isOneOff(weekend: Fields): boolean {
  const [seriesId, leagueId] = [weekend["SeriesID"], weekend["LeagueID"]].map(finiteNumber);
  return seriesId === 0 && !leagueId && listIn(weekend["SeasonSchedule"]).length === 0;
}

function logoAddress(weekend: Fields, leagueId: number, seriesId: number): string {
  if (leagueId > 0 && textIn(weekend["LeagueName"]))
    return withVersion(`/logos/leagues/${leagueId}`, weekend);
  return seriesId > 0 ? withVersion(`/logos/series/${seriesId}`, weekend) : "";
}

function sessionsOf({ SessionInfo }: SessionInfoRecord): unknown[] {
  return listIn(SessionInfo?.Sessions);
}

function raceSession(sessionInfo: SessionInfoRecord): { session: unknown; index: number } | null {
  const sessions = sessionsOf(sessionInfo);
  const index = sessions.findIndex((session, i) =>
    /race|heat/i.test(textIn(valueAt(session, "SessionType", i))),
  );
  return index < 0 ? null : { session: sessions[index], index };
}

function selectedSessionType(sessionInfo: SessionInfoRecord, sessionNum: unknown): string {
  const sessions = sessionsOf(sessionInfo);
  const wanted = finiteNumber(sessionNum ?? sessionInfo.SessionInfo?.CurrentSessionNum);
  const selected =
    wanted === null
      ? undefined
      : sessions.find((session, i) => finiteNumber(valueAt(session, "SessionNum", i)) === wanted);
  const only = sessions.length === 1 ? sessions[0] : undefined;
  return textIn(valueAt(selected ?? only, "SessionType", 0));
}

/** A field of a list's entry, which may stand there flattened under its place. Unlike elsewhere, a null is an answer. */
function valueAt(record: unknown, key: string, index: number): unknown {
  if (typeof record !== "object" || record === null) return undefined;
  const fields = record as Fields;
  const name =
    [`${key}__${index + 1}`, key].find((each) => fields[each] !== undefined) ??
    Object.keys(fields).find((each) => each.startsWith(`${key}__`));
  return name === undefined ? undefined : fields[name];
}

/** The number that a text begins with: "5.79 km", or "5,79". */
function finiteNumber(value: unknown): number | null {
  const number = Number.parseFloat(String(value ?? "").replace(",", "."));
  return Number.isFinite(number) ? number : null;
}

function cleanUnit(value: unknown, unit: string, digits = 1): string {
  const number = finiteNumber(value);
  return number === null ? UNKNOWN : `${number.toFixed(digits).replace(/\.0$/, "")} ${unit}`;
}

function formatDurationMinutes(minutes: unknown): string {
  const number = finiteNumber(minutes);
  if (number === null || number <= 0) return UNKNOWN;
  const rounded = Math.round(number * 10) / 10;
  return `${rounded} ${rounded === 1 ? "MINUTE" : "MINUTES"}`;
}

function normalizeLaps(value: unknown): string {
  const laps = finiteNumber(value);
  if (laps !== null) return laps > 0 && laps < UNLIMITED_LAPS ? String(Math.round(laps)) : UNKNOWN;
  const text = textIn(value).toUpperCase();
  return text === "" || text.includes("UNLIMITED") ? UNKNOWN : text;
}

function currentScheduleWeek(weekend: Fields): Fields | null {
  const weeks = listIn(weekend["SeasonSchedule"]) as Fields[];
  const raceWeek = finiteNumber(weekend["RaceWeek"]);
  const trackId = Math.round(numberIn(weekend["TrackID"]) || 0);
  const inWeek = weeks.find(
    (week) => raceWeek !== null && Math.round(numberIn(week?.["raceWeek"])) === Math.trunc(raceWeek),
  );
  const onTrack = () => weeks.find((week) => trackId > 0 && numberIn(week?.["trackId"]) === trackId);
  return inWeek ?? onTrack() ?? null;
}

function seasonSchedule(weekend: Fields): readonly ScheduledRound[] {
  const rounds = (listIn(weekend["SeasonSchedule"]) as Fields[]).flatMap((week): ScheduledRound[] => {
    const shortName = textIn(week?.["shortName"]);
    const [latitude, longitude] = [finiteNumber(week?.["latitude"]), finiteNumber(week?.["longitude"])];
    if (!shortName || !isOnEarth(latitude, longitude)) return [];
    const round = {
      raceWeek: wholeIn(week["raceWeek"]),
      round: Math.max(1, wholeIn(week["round"])),
      trackId: wholeIn(week["trackId"]),
      shortName,
      latitude: latitude!,
      longitude: longitude!,
      raceLaps: wholeIn(week["raceLaps"]),
      raceTimeMinutes: Math.max(0, numberIn(week["raceTimeMinutes"]) || 0),
    };
    return [Object.freeze(round)];
  });
  return Object.freeze(rounds);
}

function isOnEarth(latitude: number | null, longitude: number | null): boolean {
  return latitude !== null && longitude !== null && Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
}

function wholeIn(value: unknown): number {
  return Math.max(0, Math.round(numberIn(value) || 0));
}

function textIn(value: unknown): string {
  return String(value ?? "").trim();
}

export const introSessionModelInternals = Object.freeze({
  cleanUnit,
  currentScheduleWeek,
  finiteNumber,
  formatDurationMinutes,
  normalizeTrackDisplayName,
  normalizeLaps,
  seasonSchedule,
  splitBalancedTitle,
  valueAt,
});
