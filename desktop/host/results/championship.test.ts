import { expect, test } from "vitest";
import { classesToday } from "./championship";

test("the class with the fastest cars comes first, whoever has joined it last", () => {
  const driving = (...cars: [carClassId: number, lapTime: number][]) => ({
    DriverInfo: {
      Drivers: cars.map(([CarClassID, CarClassEstLapTime], CarIdx) => ({
        ...{ CarIdx, CarClassID, CarClassEstLapTime, UserName: `Driver ${"ABCD"[CarIdx]}` },
      })),
    },
  });
  expect(classesToday(driving([7, 98], [8, 96], [8, 99]))).toEqual([8, 7]);
});
