import { expect, test } from "vitest";
import type { RaceWinnerShow } from "../../../contract/feed";
import { readWinner } from "./show";

test.each<[string, object, object]>([
  ["a number as it stands on the car", { driver: { carNumber: "#12 b!" } }, { carNumber: "12b" }],
  [
    "whoever stands beside the times, with one name",
    { name: "Aino Lehtovaara", number: 7 },
    { firstName: "Aino", lastName: "Lehtovaara", carNumber: "7" },
  ],
  ["no address that can't be one", { driver: { carImageUrl: "/".repeat(4097) } }, { carImageUrl: "" }],
])("the winner's card reads %s", (_, given, driver) => {
  expect(readWinner(given as RaceWinnerShow).driver).toMatchObject(driver);
});
