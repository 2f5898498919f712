import { expect, test } from "vitest";
import type { LivePositionsRecord } from "../../../contract/positions";
import { cardContent } from "./card-content";

test.each([
  ["a driver", 0, "Anna Berg", "Berg"],
  ["a team, and not whoever brings its car home", 1, "Blue Berg Racing", "Blue Berg Racing"],
])("the race winner's card names %s", (_, TeamRacing, name, lastName) => {
  const driver = { CarIdx: 3, UserName: "Anna Berg", TeamName: "Blue Berg Racing", CarNumber: "7" };
  const session = { WeekendInfo: { TeamRacing }, DriverInfo: { Drivers: [driver] } };
  const moment = { session, live: {} as LivePositionsRecord, laps: new Map() };
  const winner = cardContent({ kind: "racewinner", carIdx: 3, at: 0 }, moment)!.driver!;
  // Between the words of a team stands a space at which nothing breaks.
  expect([winner.name, winner.lastName].map((text) => text.replaceAll("\u00A0", " "))).toEqual([
    name,
    lastName,
  ]);
});

test("rivals' laps lie as far apart as the times that other graphics show of them", () => {
  const Drivers = [3, 7].map((CarIdx) => ({ CarIdx, UserName: `Driver ${CarIdx}`, CarNumber: `${CarIdx}` }));
  const live = { meta: {}, positions: [{ carIdx: 3 }, { carIdx: 7 }] } as LivePositionsRecord;
  const bookOf = (time: number) => {
    const laps = [1, 2, 3, 4].map((lap) => ({ lap, time }));
    return { laps, lapsComplete: 4, lastLapTime: time };
  };
  // 1:24.158 and 1:24.160 on screen
  const laps = new Map([84.1585, 84.1602].map((time, at) => [[3, 7][at]!, bookOf(time)]));
  const news = { kind: "last4laps", carIdx: 3, rivalCarIdx: 7, endLap: 4, at: 0 } as const;
  const { rows } = cardContent(news, { session: { DriverInfo: { Drivers } }, live, laps })!;
  expect(rows![0]!.cells[0]).toEqual({ type: "delta", value: expect.closeTo(-0.002, 6) });
});
