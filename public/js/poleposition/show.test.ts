import { expect, test } from "vitest";
import type { PolePositionShow } from "../../../contract/feed";
import { normalizePresentation } from "./show";

const read = (given: object, before?: PolePositionShow) =>
  normalizePresentation(given as PolePositionShow, before);

test.each<[unknown, number]>([
  ["1:05.3", 65.3],
  ["1:5", 65],
  ["1:12,051", 72.051],
  ["0:60.000", 0],
  ["1:12.0511", 0],
  ["72.051", 72.051],
  ["72,051", 0],
  [-3, 0],
])("a lap of %s", (lapTime, seconds) => {
  expect(read({ lapTime }).lapTime).toBe(seconds);
});

test("sectors, colours and tyres as people write them, and nothing made up", () => {
  const sectors = ["18,934", 600, "0:18.934", 20];
  const sectorStatuses = [" Purple ", "red"];
  expect(read({ sectors, sectorStatuses, tyreLetter: " intermediate " })).toMatchObject({
    sectors: [18.934, null, null],
    sectorStatuses: ["purple", "", ""],
    tyreLetter: "I",
  });
  expect(read({ tyreLetter: "Slick" }).tyreLetter).toBe("");
});

test("later news of the same pole changes only what it names", () => {
  const first = read({
    driver: { name: "Aino Lehtovaara", country: "Finland" },
    lapTime: 72,
    tyreLetter: "S",
  });
  const { driver, lapTime, sectors, tyreLetter } = read({ driver: ["nobody"], sectors: [18.7] }, first);
  expect(driver).toEqual(first.driver);
  expect([driver!.firstName, driver!.lastName, driver!.flairName]).toEqual(["Aino", "Lehtovaara", "Finland"]);
  expect([lapTime, sectors, tyreLetter]).toEqual([72, [18.7, null, null], "S"]);
});
