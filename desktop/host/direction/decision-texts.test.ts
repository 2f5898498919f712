import { expect, test } from "vitest";
import { textOf } from "./decision-texts";

test("a replay is told of whoever drove the car then, a live picture of whoever drives it", () => {
  const session = { DriverInfo: { Drivers: [{ CarIdx: 4, UserName: "Ilse Vorandt", CarNumber: "7" }] } };
  const car = { carIdx: 4, carNum: "7", name: "Joost van der Meulen", place: 1, placeInClass: 1 };
  const moment = { id: "", type: "FINISH", sessionNum: 2, sessionTime: 60, lap: 1, cars: [car] } as const;
  const told = [
    { kind: "replay", reason: "finish", moment, group: "TV1" },
    { kind: "shot", reason: "leader", carIdx: 4, group: "TV1" },
  ].map((decision) => textOf(decision as Parameters<typeof textOf>[0], session).params?.["driver"]);
  expect(told).toEqual(["van der Meulen", "Vorandt"]);
});
