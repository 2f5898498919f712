// Whose standings a table of the season shows.

import type { ChampionshipShow, StandingsDriver } from "../../../contract/feed";

const ROOKIES = 11;

export function scopeText({ scope, division, isUndivided }: Partial<ChampionshipShow>): string {
  if (scope === "sessionDrivers") return "DRIVERS IN THIS SESSION";
  if (scope !== "allDivisions" && division) return division === ROOKIES ? "ROOKIES" : `DIVISION ${division}`;
  return isUndivided ? "ALL DRIVERS" : "ALL DIVISIONS";
}

/** The championship's leader may not be among those who are listed. */
export function placeTitle(driver: StandingsDriver | undefined): string {
  return driver && driver.rank > 1 ? `P${driver.rank}` : "LEADER";
}
