// Whose standings a table of the season shows.

import type { ChampionshipShow, StandingsDriver } from "../../../contract/feed";
import { isTeamName } from "../driver-format-core";

const ROOKIES = 11;

export function scopeText({ scope, division, isUndivided, featured }: Partial<ChampionshipShow>): string {
  const all = isTeamName(featured?.name ?? "") ? "TEAMS" : "DRIVERS";
  if (scope === "sessionDrivers") return `${all} IN THIS SESSION`;
  if (scope !== "allDivisions" && division) return division === ROOKIES ? "ROOKIES" : `DIVISION ${division}`;
  return isUndivided ? `ALL ${all}` : "ALL DIVISIONS";
}

/** The championship's leader may not be among those who are listed. */
export function placeTitle(driver: StandingsDriver | undefined): string {
  return driver && driver.rank > 1 ? `P${driver.rank}` : "LEADER";
}

/** A dash for the leader, and where no points would do. */
export function gainNeeded(points: number | null): string {
  return Number.isFinite(points) ? String(points) : "-";
}
