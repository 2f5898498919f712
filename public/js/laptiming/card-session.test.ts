import { expect, test } from "vitest";
import type { LivePositions } from "../../../contract/positions";
import { applyPositions, applySessionInfo, createCardSession } from "./card-session";

/** Two classes of two cars. The operator has car 1, or its seat without a car. */
const documentOf = (IsSpectator: number) => ({
  DriverInfo: {
    DriverCarIdx: 1,
    Drivers: [1, 2, 3, 4].map((CarIdx) => ({
      CarIdx,
      UserName: `Driver ${"ABCDE"[CarIdx]}xx`,
      CarClassID: CarIdx < 3 ? 10 : 20,
      IsSpectator: CarIdx === 1 ? IsSpectator : 0,
    })),
  },
});
const orderOf = (...cars: number[]) =>
  ({
    positions: cars.map((carIdx, at) => ({ carIdx, pos: at + 1, carClassId: carIdx < 3 ? 10 : 20 })),
  }) as unknown as LivePositions;

test.each<[string, number, LivePositions[], number[]]>([
  ["whoever drives, before there is an order", 0, [], [1, 2]],
  ["whoever watches, before there is an order", 1, [], []],
  ["whoever watches: the class that the host has chosen", 1, [orderOf(3, 4)], [3, 4]],
  ["an order from before it was chosen", 0, [orderOf(3, 1, 2, 4)], [1, 2]],
  ["the host has chosen another one for the next session", 1, [orderOf(3, 4), orderOf(2)], [1, 2]],
])("cards of my class only, for %s", (_, isSpectator, orders, cars) => {
  const session = createCardSession();
  applySessionInfo(session, documentOf(isSpectator), "playerClass");
  for (const order of orders) applyPositions(session, order);
  expect([...session.drivers.keys()]).toEqual(cars);
});
