import { expect, test, vi } from "vitest";
import type { InformationDisplay } from "../../../contract/feed";
import { stateAt } from "../../broadcast/off-track/timeline";
import { namesOnCard } from "../common/drivers";
import { selectInformationDisplay } from "./display-bundle";
import { filmTime, incidentTitle, turnAt } from "./off-track";
import { penaltyPageAt, penaltyPageElapsed, penaltyStewardsHeadline } from "./penalty-presentation";

const fastestLap = { id: "1", payload: { lapTime: 84.2 }, endsAt: 9000 };

test.each<[string, unknown, string | null, unknown]>([
  ["its own", { displays: { fastestLap } }, "fastestLap", { ...fastestLap, kind: "fastestLap" }],
  ["another kind's", { displays: { fastestLap } }, "penalty", null],
  ["a page without a kind", { displays: { fastestLap } }, null, null],
  ["a kind that nobody knows", { displays: { weather: fastestLap } }, "weather", null],
  ["everything cleared", { clear: true, displays: { fastestLap } }, "fastestLap", null],
  ["no record", { displays: { fastestLap: [] } }, "fastestLap", null],
  ["no message", undefined, "fastestLap", null],
  [
    "what the whole message says",
    { endsAt: 5000, displays: { fastestLap } },
    "fastestLap",
    { ...fastestLap, endsAt: 5000, kind: "fastestLap" },
  ],
])("a page takes of all notices: %s", (_, message, kind, selected) => {
  expect(selectInformationDisplay(message as InformationDisplay, kind)).toEqual(selected);
});

const detail = { topLine: " drive-through ", bottomLine: "Penalty", text: "Speeding" };

test.each<[string, Parameters<typeof penaltyPageAt>[0], number, string, number]>([
  ["first half", { durationMs: 8000, payload: { explained: true, detail } }, 3999, "summary", 3999],
  ["second half", { durationMs: 8000, payload: { explained: true, detail } }, 4500, "detail", 500],
  [
    "by its end",
    { startedAt: 1000, endsAt: 13_000, payload: { explained: true, detail } },
    6000,
    "detail",
    0,
  ],
  [
    "by how much is left",
    { elapsedMs: 2000, remainingMs: 4000, payload: { explained: true, detail } },
    3500,
    "detail",
    500,
  ],
  ["of unknown length", { payload: { explained: true, detail } }, 4999, "summary", 4999],
  [
    "without a reason",
    { payload: { explained: true, detail: { ...detail, text: " " } } },
    9000,
    "summary",
    9000,
  ],
  ["not explained", { payload: { detail } }, 9000, "summary", 9000],
])("a penalty's page: %s", (_, display, elapsedMs, page, onPageMs) => {
  expect(penaltyPageAt(display, elapsedMs)).toBe(page);
  expect(penaltyPageElapsed(display, elapsedMs)).toBe(onPageMs);
});

test.each([
  [{ explained: true, detail }, "STEWARDS: DRIVE-THROUGH PENALTY"],
  [{ explained: true, detail: { bottomLine: "Disqualified" } }, "STEWARDS: DISQUALIFIED"],
  [{ detail }, "STEWARDS: PENALTY"],
])("what the stewards say of %o", (payload, headline) => {
  expect(penaltyStewardsHeadline(payload)).toBe(headline);
});

test("a Turkish computer writes the same capitals", () => {
  const { toLocaleUpperCase } = String.prototype;
  const asThere = vi.spyOn(String.prototype, "toLocaleUpperCase").mockImplementation(function (this: string) {
    return toLocaleUpperCase.call(this, "tr");
  });
  const disqualified = { explained: true, detail: { bottomLine: "Disqualified" } };
  expect(penaltyStewardsHeadline(disqualified)).toBe("STEWARDS: DISQUALIFIED");
  expect(namesOnCard("Kimi", "Kimi")).toEqual(["", "KIMI"]);
  asThere.mockRestore();
});

test.each<[string, number, object]>([
  ["nothing yet", 545, { isVisible: false }],
  ["opening", 650, { isVisible: true, white: 0 }],
  ["whole", 1079, { topLeft: 0, bottomRight: 484, opacity: 1, text: 1, glint: 0 }],
  ["standing", 5800, { topLeft: 0, opacity: 1, white: 0 }],
  ["white", 5851, { opacity: 1, white: 1 }],
  ["gone before its end", 6979, { isVisible: false }],
])("an off-track notice of 7 s: %s", (_, elapsedMs, state) => {
  expect(stateAt(filmTime({ durationMs: 7000 }, elapsedMs))).toMatchObject(state);
});

test("an incident is named, and its turn where somebody knows it", async () => {
  expect(["spin", "crash", "offTrack"].map(incidentTitle)).toEqual(["SPIN", "CRASH", "OFF TRACK"]);
  expect(await turnAt({ turn: "4", trackId: 1, lapPct: 0.2 })).toBe("4");
  expect(await turnAt({ lapPct: 0.2 })).toBe("");
  expect(await turnAt({ trackId: 1, lapPct: -1 })).toBe("");
});
