import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { DirectorSnapshot } from "../../../contract/director";
import { raceSnapshot } from "../../../tests/support/director-host";
import { createTranslator } from "../../i18n/translator";
import {
  cameraRows,
  chooseCamera,
  chooseCar,
  clockText,
  mixCandidates,
  modeText,
  NOTHING_KNOWN,
  pageOfMoments,
  sessionText,
  timeClasses,
  weatherText,
} from "./console-core";

const catalog = (locale: string) =>
  JSON.parse(readFileSync(new URL(`../../i18n/locales/${locale}.json`, import.meta.url), "utf8"));
const { t } = createTranslator({ catalogs: { "en-US": catalog("en-US") }, locale: "en-US" });
const race = raceSnapshot(3600);
race.replay.camCarIdx = 13;
const cameras = (...names: string[]) => names.map((GroupName, index) => ({ GroupNum: index + 1, GroupName }));

test.each([
  [undefined, "--"],
  [0, "00:00"],
  [59.99, "00:59"],
  [3599, "59:59"],
  [3725, "1:02:05"],
])("a clock of %s s says %s", (seconds, text) => {
  expect(clockText(seconds)).toBe(text);
});

test.each<[string, Partial<DirectorSnapshot["auto"]>, string]>([
  ["without a director", {}, "MANUAL"],
  ["on the live race", { mode: "live" }, "AUTO · LIVE"],
  [
    "on a replay as if it were live",
    { mode: "live", playback: { active: true, clock: 125.4 } },
    "AUTO · LIVE (PLAYBACK) · 2:05",
  ],
  [
    "showing again what was in that replay",
    { mode: "replay", playback: { active: true } },
    "AUTO · REPLAY (PLAYBACK)",
  ],
  ["ended while that option is on", { mode: "manual", playback: { active: true, clock: 9 } }, "MANUAL"],
])("the mode %s", (_, auto, text) => {
  expect(modeText({ ...NOTHING_KNOWN.auto, ...auto }, t)).toBe(text);
});

test.each<[string, Partial<DirectorSnapshot["monitor"]>, string]>([
  ["by laps", { sessionName: "RACE", lapsTotal: 30, remaining: 604800 }, "RACE · Lap 12/30"],
  ["past its flag", { sessionName: "RACE", lapsTotal: 11, remaining: 0 }, "RACE · Lap 11/11 · 00:00 left"],
  [
    "whose time is up",
    { sessionName: "QUALIFY", lapsTotal: 0, remaining: 0 },
    "QUALIFY · Lap 12 · 00:00 left",
  ],
  ["by time", { sessionName: "RACE", lapsTotal: 10_000, remaining: 3725 }, "RACE · Lap 12 · 1:02:05 left"],
  ["without an end", { lapsTotal: 0, remaining: 86_400 }, "SESSION · Lap 12"],
])("a session %s", (_, monitor, text) => {
  const drivers = [11, 12, 10].map((lap) => ({ ...race.drivers[0]!, lap }));
  const snapshot = { ...NOTHING_KNOWN, drivers, monitor: { ...NOTHING_KNOWN.monitor, ...monitor } };
  expect(sessionText(snapshot, t)).toBe(text);
});

test("the weather says what is known of it", () => {
  expect(weatherText({ ...race.monitor, airTemp: 23.5, trackTemp: undefined, windSpeed: 5 }, t)).toBe(
    "Air 24°C · Wind 18 km/h",
  );
});

test.each<[string, number | undefined, number | undefined, number, [string, string]]>([
  ["before anybody has a best lap", 86.68, undefined, Number.POSITIVE_INFINITY, ["", ""]],
  ["that is the best of the class", 84.5, 84.5, 84.5, ["dc-session-best", "dc-session-best"]],
  ["that is the best of his own", 85.1, 85.1, 84.5, ["dc-personal-best", ""]],
  ["slower than the best of the class, which is his", 85.1, 84.5, 84.5, ["", "dc-session-best"]],
  ["that doesn't count, though it was faster", 84.2, 85.1, 84.5, ["", ""]],
])("the marks of a last lap %s", (_, lastLapTime, bestLapTime, bestOfClass, [last, best]) => {
  expect(timeClasses({ lastLapTime, bestLapTime }, bestOfClass)).toEqual({ last, best });
});

test("cameras stand where the hand expects them, however the circuit writes their names", () => {
  expect(cameraRows(cameras("Nose", "TV 2", "gyro", "Scenic", "TV1", "TV3"))).toEqual({
    main: ["TV1", "gyro", "TV 2", "TV3"],
    others: ["Nose", "Scenic"],
  });
  const snapshot = { ...NOTHING_KNOWN, cameraCatalog: ["TV1", "TV2"], cameras: cameras("TV 2", "Nose") };
  expect(mixCandidates(snapshot, { nose: 60, Blimp: 40 })).toEqual(["TV1", "TV2", "Nose", "Blimp"]);
});

test.each<[string, number | null, Partial<DirectorSnapshot>, number | null]>([
  ["stays while it is there", 8, {}, 8],
  ["gives way to the one on camera", 99, {}, 13],
  [
    "is the first one while the camera shows none of them",
    null,
    { replay: { ...race.replay, camCarIdx: -1 } },
    3,
  ],
  ["is none without drivers", 8, { drivers: [] }, null],
])("the chosen car %s", (_, chosen, change, expected) => {
  expect(chooseCar(chosen, { ...race, ...change })).toBe(expected);
});

test.each<[string, string, Partial<DirectorSnapshot>, string]>([
  ["stays, as this circuit writes it", "tv2", {}, "TV 2"],
  ["gives way to the one on air", "Blimp", {}, "Nose"],
  ["is the usual one while nothing is on air", "", { replay: { ...race.replay, camGroupNumber: 0 } }, "TV1"],
])("the chosen camera %s", (_, chosen, change, expected) => {
  const replay = { ...race.replay, camGroupNumber: 1 };
  const snapshot = { ...race, cameras: cameras("Nose", "TV 2", "TV1"), replay, ...change };
  expect(chooseCamera(chosen, snapshot)).toBe(expected);
});

test.each([
  ["the last page", { type: "all", search: "", page: 3 }, { found: 120, page: 3, pages: 3, shown: 20 }],
  [
    "a list that became shorter",
    { type: "INCIDENT", search: "", page: 3 },
    { found: 17, page: 1, pages: 1, shown: 17 },
  ],
  [
    "a search in all that the row says",
    { type: "all", search: " SPINS ", page: 1 },
    { found: 17, page: 1, pages: 1, shown: 17 },
  ],
  [
    "a driver with his number",
    { type: "all", search: "dvořák 134", page: 1 },
    { found: 1, page: 1, pages: 1, shown: 1 },
  ],
  [
    "a search without an answer",
    { type: "START", search: "nobody", page: 1 },
    { found: 0, page: 1, pages: 1, shown: 0 },
  ],
])("moments: %s", (_, filter, expected) => {
  const { moments } = raceSnapshot(3600, 120);
  const page = pageOfMoments(moments, filter, ({ type }) => (type === "INCIDENT" ? "Somebody spins" : type));
  expect({ ...page, shown: page.shown.length }).toEqual(expected);
});
