import { expect, test } from "vitest";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { TrackGeometry } from "../track-geometry";
import { introPresentationModel } from "./presentation-model";
import { buildIntroSessionModel, type IntroSessionModel, type SessionMoment } from "./session-model";
import { splitTitleByMeasure } from "./title-layout";

const weekend = (fields: Record<string, unknown>): SessionInfoRecord => ({ WeekendInfo: fields });
const race = (fields: object, more: Record<string, unknown> = {}): SessionInfoRecord => ({
  WeekendInfo: more,
  SessionInfo: {
    Sessions: [
      { SessionType: "Practice", SessionLaps: 5 },
      { SessionType: "Heat Race", ...fields },
    ],
  },
});
const spa = {
  raceWeek: 2,
  round: 3,
  trackId: 163,
  shortName: "Spa",
  latitude: 50.4,
  longitude: 5.97,
  raceLaps: 18,
};

test.each<[string, SessionInfoRecord, SessionMoment, Partial<IntroSessionModel>]>([
  [
    "nothing is known",
    {},
    {},
    { laps: "--", round: null, primaryMetricLabel: "TURNS", primaryMetricValue: "--" },
  ],
  [
    "laps with their word",
    race({ SessionLaps: "20 laps" }),
    {},
    { laps: "20", primaryMetricLabel: "RACE LAPS" },
  ],
  [
    "as long as the time lasts",
    race({ SessionLaps: 32767, SessionTime: "5400.0000 sec" }),
    {},
    { laps: "--", primaryMetricLabel: "RACE TIME", primaryMetricValue: "90 MINUTES" },
  ],
  ["one minute", race({ SessionLaps: "unlimited", SessionTime: 60 }), {}, { primaryMetricValue: "1 MINUTE" }],
  [
    "qualifying's own length is not the race's",
    weekend({ TrackNumTurns: 11 }),
    { sessionMode: " Qualify ", sessionTimeTotal: 900 },
    { sessionName: "QUALIFY", primaryMetricLabel: "TURNS", primaryMetricValue: "11" },
  ],
  [
    "the race's own",
    weekend({}),
    { sessionMode: "race", sessionTimeTotal: 90 },
    { primaryMetricValue: "1.5 MINUTES" },
  ],
  [
    "the season knows the length",
    weekend({ RaceWeek: 2, SeasonSchedule: [{ ...spa, latitude: 95 }] }),
    {},
    { laps: "18", round: 3, officialSeason: false, schedule: [] },
  ],
  [
    "a hosted race is no season's first",
    weekend({ SeriesID: 0, LeagueID: 0, RaceWeek: 0 }),
    {},
    { round: null },
  ],
  ["a league's first race is", weekend({ SeriesID: 0, LeagueID: 7, RaceWeek: 0 }), {}, { round: 1 }],
  [
    "figures",
    weekend({ TrackLength: "5,793 km", TrackAltitude: "162.00 m" }),
    {},
    { distance: "5.793 KM", distanceMiles: "3.60 MILES", altitude: "162 M" },
  ],
  [
    "one name for town and country",
    weekend({
      TrackCity: "Monaco",
      TrackCountryName: "Monaco",
      TrackLatitude: "95 m",
      TrackLongitude: "7 m",
    }),
    {},
    { place: "Monaco", hasCoordinates: false, latitude: 95 },
  ],
  [
    "a league without a name",
    weekend({ LeagueID: 5, SeriesID: 231 }),
    {},
    { seriesLogo: "/logos/series/231" },
  ],
  ["a league", weekend({ LeagueID: 5, LeagueName: "Cup" }), {}, { seriesLogo: "/logos/leagues/5" }],
  [
    "an old scan",
    weekend({ TrackDisplayName: "[Legacy]  Silverstone - 2008 GP" }),
    {},
    { trackName: "Silverstone GP" },
  ],
  [
    "the only session, flattened",
    { SessionInfo: { Sessions: [{ SessionType__1: " Warmup " }] } },
    {},
    { sessionName: "Warmup" },
  ],
])("session: %s", (_, info, moment, expected) => {
  expect(buildIntroSessionModel(info, moment)).toMatchObject(expected);
});

test("tyres come in the order of their speed, each once", () => {
  const compounds = [
    ...["Wet", "Hard", "", "AllPurpose", "Intermediate", "Gravel", "Soft"].map((name, i) => [i, name]),
    [6, "Medium"],
    [-1, "Medium"],
  ];
  const DriverTires = compounds.map(([TireIndex, TireCompoundType]) => ({ TireIndex, TireCompoundType }));
  const { tyres } = buildIntroSessionModel({ DriverInfo: { DriverTires } } as SessionInfoRecord);
  expect(tyres.map(({ letter, name, wet }) => `${letter} ${name}${wet ? " (wet)" : ""}`)).toEqual([
    "S SOFT",
    "H HARD",
    "H ALL PURPOSE",
    "I INTERMEDIATE (wet)",
    "W WET (wet)",
    "G GRAVEL",
  ]);
});

const outline = {
  points: Array.from({ length: 520 }, (_, i) => ({ x: 0, y: 0, sourceX: i, sourceY: 2 * i })),
  corners: [{ index: 130, lapPct: 0.25, label: "1", name: "" }],
  sectors: [0, 0.3, 0.6].map((lapPct, i) => ({ index: 0, lapPct, label: `S${i + 1}` })),
} satisfies Partial<TrackGeometry>;

test("the film's record follows the session and its circuit", () => {
  const info = weekend({
    TrackDisplayName: "Nürburgring",
    TrackCity: "Nürburg",
    TrackCountryName: "Germany",
    SeriesName: " ",
    RaceWeek: 2,
    SeasonSchedule: [{ ...spa, round: 2 }, spa],
  });
  const { series, track, calendar } = introPresentationModel(buildIntroSessionModel(info), outline);
  expect(series.name).toBe("RACE WEEKEND");
  expect(track).toMatchObject({ name: "Nurburgring", locationName: "Nurburg", sectors: [0, 0.3, 0.6] });
  expect(track.geometry?.points?.[3]).toEqual([3, 6]);
  expect(track.geometry?.arc?.[130]).toBe(track.geometry?.corners?.[0]?.at);
  expect(calendar.map(({ id, selected }) => [id, selected])).toEqual([
    ["163-2-0", false],
    ["163-3-1", true],
  ]);
});

test("nothing that is too long or missing costs the film", () => {
  const SeasonSchedule = Array.from({ length: 70 }, (_, i) => ({ ...spa, raceWeek: i, round: i + 1 }));
  const info = weekend({ SeriesName: "Cup ".repeat(60), TrackNumTurns: 154, RaceWeek: 66, SeasonSchedule });
  const { track, calendar } = introPresentationModel(buildIntroSessionModel(info), outline);
  expect(track).toMatchObject({ shortName: "CIRCUIT", country: "INTERNATIONAL", turnCount: 40 });
  expect(calendar).toHaveLength(64);
  expect(calendar.at(-1)?.selected).toBe(true);
  const bare = introPresentationModel(buildIntroSessionModel(), null).track;
  expect(bare).toMatchObject({ geometry: null, latitude: null, sectors: [0, 1 / 3, 2 / 3] });
});

test.each<[string, string[]]>([
  ["  ", []],
  ["Interlagos", ["Interlagos"]],
  ["Autodromo  Nazionale Monza", ["Autodromo", "Nazionale Monza"]],
  ["a b c", ["a", "b c"]],
])("title %j on even lines", (title, lines) => {
  expect(splitTitleByMeasure(title)).toEqual(lines);
});
