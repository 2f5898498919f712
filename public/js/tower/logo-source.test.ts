import { expect, test } from "vitest";
import { towerLogoSource } from "./logo-source";

test("league before series before the fallback", () => {
  const league = towerLogoSource({ LeagueID: 1234, SeriesID: 321, EventType: "../../Race" }, "/own.png");
  expect(league.alt).toBe("League 1234");
  expect(new URL(league.src, "http://localhost").pathname).toBe("/logos/leagues/1234");
  expect(towerLogoSource({ LeagueID: 0, SeriesID: 321 }, "/own.png")).toEqual({
    src: "/logos/series/321",
    alt: "Series 321",
  });
  expect(towerLogoSource(undefined, "/own.png").src).toBe("/own.png");
});
