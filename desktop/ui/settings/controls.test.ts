import { expect, test } from "vitest";
import { allControls, MIRROR_CONTROLS } from "../mirrors/mirror-controls";
import { CONTROLS } from "./cards";
import { type Control, fieldRule, type NumberControl } from "./controls";
import { storedValue, tm3HourText, typedNumber } from "./setting-values";

const EVERYWHERE = [...CONTROLS, ...Object.values(MIRROR_CONTROLS).flatMap(allControls)];
const control = (id: string) => EVERYWHERE.find((entry) => entry.id === id) as Control;

test.each<[id: string, typed: string, stored: number]>([
  ["inputPitInterval", "-3", 0],
  ["inputPitInterval", "250", 250],
  ["inputPitInterval", "", 0],
  ["inputBattleDistance", "0", 1],
  ["inputBattleDistance", "45", 30],
  ["inputBattleMaxCars", "2.6", 3],
  ["inputTowerGapCycleValue", "", 1],
  ["inputStandingsMaxDrivers", "", 24],
  ["inputLivePointsDuration", "0", 12],
  ["inputLivePointsDuration", "3", 6],
  ["inputChampionshipDivision", "12", 11],
  ["inputRelativeAhead", "20", 15],
  ["inputRelativeAhead", "", 0],
  ["inputRaceresultsDuration", "10", 20],
  ["inputChampionshipDuration", "", 40],
  ["inputChampionshipDuration", "500", 300],
  ["inputBrowserWidth", "100", 240],
  ["inputBrowserPosX", "99999", 32767],
  ["inputBrowserPosY", "", 0],
  ["inputStreamlabsHeight", "", 760],
])("%s: %j typed stores %d", (id, typed, stored) => {
  expect(typedNumber(control(id) as NumberControl, typed)).toBe(stored);
});

test.each<[what: string, id: string, section: unknown, shown: unknown]>([
  ["a switch that is on by default", "toggleTowerAuto", {}, true],
  ["a switch that is off by default", "toggleTowerBattle", undefined, false],
  ["the tower's stored names", "inputTyreInterval", { towerTyreInterval: 7 }, 7],
  ["more cards than there are", "inputLtMaxCards", { maxCards: 5 }, 3],
  ["a stored zero", "sliderTm3dZoom", { zoom: 0 }, 0],
  ["a zoom that is no number", "sliderTm3dZoom", { zoom: "near" }, 0.72],
  ["a scale that is smaller than the slider", "sliderBrowserObsScale", { obsScale: 0 }, 0],
  ["no colour", "inputStreamlabsNameColor", { nameColor: "" }, "#37B6FF"],
  ["an unknown choice", "selectTowerGapMode", { towerGapMode: "sideways" }, "leader"],
  [
    "a filter that lacks sessions",
    "livepointsSessions",
    { sessionFilter: { PRACTICE: true } },
    { PRACTICE: true, QUALIFY: false, RACE: true, WARMUP: false, TESTING: false },
  ],
])("shown from the store: %s", (_, id, section, shown) => {
  expect(storedValue(control(id), section)).toEqual(shown);
});

test("every control edits a stored field, under an id of its own", () => {
  for (const entry of EVERYWHERE) expect(fieldRule(entry), entry.id).toBeDefined();
  expect(new Set(EVERYWHERE.map(({ id }) => id)).size).toBe(EVERYWHERE.length);
});

test.each([
  [15, "15:00"],
  [6.25, "06:15"],
  [23.75, "23:45"],
  [24, "00:00"],
])("hour %d reads %s", (hour, text) => {
  expect(tm3HourText(hour)).toBe(text);
});
