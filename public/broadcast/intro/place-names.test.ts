import { expect, test } from "vitest";
import { continentOf, fitVenue, wayTo } from "./place-names";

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

test.each<[string, number, string]>([
  ["Melbourne Grand Prix Circuit", 40, "Melbourne Grand Prix Circuit"],
  ["Melbourne Grand Prix Circuit", 20, "Melbourne Grand Prix"],
  ["Melbourne Grand Prix Circuit", 16, "Melbourne"],
  ["Circuit of the Americas", 23, "Circuit of the Americas"],
  ["Circuit of the Americas", 15, "Americas"],
  ["Austin near the river", 15, "Austin"],
  ["Gesamtstrecke Nürburgring", 5, "Gesamtstrecke Nürburgring"],
  ["Long Beach", 6, "Long Beach"],
  ["Long Beach Street Circuit", 8, "Long Beach"],
  ["Circuit Gilles Villeneuve", 8, "Gilles Villeneuve"],
  ["Francorchamps, Liège", 15, "Francorchamps"],
])("%s in a room for %d letters", (name, letters, shown) => {
  // Letters may become smaller by a quarter first.
  expect(fitVenue(name, 0.75 * letters, (text) => text.length)).toBe(shown);
});

test("the way to a place names nothing twice", () => {
  const suzuka = { country: "Japan", locationName: "Suzuka", shortName: "Suzuka" };
  expect(wayTo({ ...suzuka, latitude: 34.85, longitude: 136.54 } as never)).toEqual([
    "ASIA",
    "JAPAN",
    "SUZUKA",
  ]);
});
