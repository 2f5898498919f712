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
