import { expect, test } from "vitest";
import { buildIntroSessionModel } from "../../../public/js/intro/session-model";
import type { Season, SeasonRace } from "./season";
import { completeWeekend } from "./weekend";

const race = (round: number, track: string, country: string): SeasonRace => ({
  event: round,
  round,
  track,
  country,
  classes: [],
});
const LIME_ROCK = { TrackID: 1, TrackCountry: "USA", TrackLatitude: "41.93 m", TrackLongitude: "-73.38 m" };
const weekend = { ...LIME_ROCK, TrackDisplayShortName: "Lime Rock", LeagueID: 5, SubSessionID: 99 };

function completed(races: SeasonRace[], WeekendInfo: Record<string, unknown> = weekend) {
  const season: Season = { name: "Club Cup", races };
  return completeWeekend({ WeekendInfo }, () => season).WeekendInfo!;
}

test("pages hear of the season around the event", () => {
  const known = completed([
    race(1, "Spa", "Belgium"),
    race(2, "Nowhere", "Belgium"),
    race(3, "Montreal", "Canada"),
  ]);
  expect(known).toMatchObject({ TrackCountryName: "United States", LeagueName: "Club Cup", RaceWeek: 3 });
  const schedule = known["SeasonSchedule"] as { round: number; latitude: number }[];
  expect(schedule.map(({ round, latitude }) => [round, Math.round(latitude)])).toEqual([
    [1, 50],
    [3, 46],
    [4, 42],
  ]);
});

test("a first race has a calendar, if somebody has written down what comes", () => {
  const calendar = [
    { round: 1, track: "Lime Rock", country: "United States" },
    { round: 2, track: "Silverstone", country: "Great Britain" },
    { round: 3, track: "Spa", country: "Belgium" },
  ];
  const known = completeWeekend({ WeekendInfo: weekend }, () => ({ name: "Club Cup", calendar, races: [] }));
  const schedule = known.WeekendInfo!["SeasonSchedule"] as { round: number; latitude: number }[];
  expect(known.WeekendInfo).toMatchObject({ RaceWeek: 0 });
  expect(schedule.map(({ round, latitude }) => [round, Math.round(latitude)])).toEqual([
    [1, 42],
    [2, 52],
    [3, 50],
  ]);
});

test("tonight's venue alone is no calendar, and the simulator's own names stay", () => {
  const known = completed([], { ...weekend, TrackID: 9001, LeagueID: 0, SeriesName: "GT Sprint" });
  expect(known).toMatchObject({ TrackCountryName: "USA", SeriesName: "GT Sprint", SeasonSchedule: [] });
  expect(known).not.toHaveProperty("LeagueName");
});

test.each<[string, Season | undefined, number | null]>([
  ["known", { name: "", races: [race(4, "Spa", "Belgium"), { ...race(5, "Lime Rock", ""), event: 99 }] }, 5],
  ["unknown", undefined, null],
])("the simulator calls every race of a league the first, and its round is %s", (_, season, round) => {
  const known = completeWeekend({ WeekendInfo: { ...weekend, RaceWeek: 0 } }, () => season);
  expect(buildIntroSessionModel(known)).toMatchObject({ round });
});
