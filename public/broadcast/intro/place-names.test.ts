import { expect, test } from "vitest";
import { continentOf, wayTo } from "./place-names";

test.each<[string, number, number, string]>([
  ["Spa", 50.44, 5.97, "EUROPE"],
  ["Portimão", 37.23, -8.63, "EUROPE"],
  ["Jerez", 36.71, -6.03, "EUROPE"],
  ["Marrakech", 31.6, -7.98, "AFRICA"],
  ["Kyalami", -26, 28.07, "AFRICA"],
  ["Jeddah", 21.63, 39.1, "ASIA"],
  ["Yas Marina", 24.47, 54.6, "ASIA"],
  ["Suzuka", 34.85, 136.54, "ASIA"],
  ["Sepang", 2.76, 101.74, "ASIA"],
  ["Phillip Island", -38.5, 145.23, "OCEANIA"],
  ["Interlagos", -23.7, -46.7, "SOUTH AMERICA"],
  ["Mexico City", 19.4, -99.09, "NORTH AMERICA"],
])("%s lies in its part of the world", (_, latitude, longitude, continent) => {
  expect(continentOf(latitude, longitude)).toBe(continent);
});

test("the way to a place names nothing twice", () => {
  const suzuka = { country: "Japan", locationName: "Suzuka", shortName: "Suzuka" };
  expect(wayTo({ ...suzuka, latitude: 34.85, longitude: 136.54 } as never)).toEqual([
    "ASIA",
    "JAPAN",
    "SUZUKA",
  ]);
});
