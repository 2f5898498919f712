import { expect, test } from "vitest";
import { driversOf } from "../../drivers";
import { readSessionText } from "../session-text";
import { sessionDocument } from "./document";
import { RACE } from "./session";
import { driverChanges } from "./teams";
import { weekendOf } from "./weekend";

test("drivers of a team take turns at its stops, and nobody drives for two", () => {
  const weekend = weekendOf(24, undefined, true, true);
  const race = weekend.session(RACE.num);
  const namesAt = (time: number) =>
    [...driversOf(readSessionText(sessionDocument(weekend, race, time, 1))!).values()].map(
      ({ name }) => name,
    );
  const [start, end] = [namesAt(0), namesAt(race.wonAt!)];
  expect(start.filter((name, at) => name !== end[at]).length).toBeGreaterThan(20);
  expect(driverChanges(race, race.wonAt!)).toBeGreaterThan(20);
  const crews = weekend.entries.flatMap((entry) => [entry, ...entry.mates!]);
  expect(new Set(crews.map(({ name }) => name)).size).toBe(crews.length);
});
