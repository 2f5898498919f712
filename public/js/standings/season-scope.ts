// Whose standings a table of the season shows.

import type { ChampionshipShow } from "../../../contract/feed";

const ROOKIES = 11;

export function scopeText({ scope, division, isUndivided }: Partial<ChampionshipShow>): string {
  if (scope === "sessionDrivers") return "DRIVERS IN THIS SESSION";
  if (scope !== "allDivisions" && division) return division === ROOKIES ? "ROOKIES" : `DIVISION ${division}`;
  return isUndivided ? "ALL DRIVERS" : "ALL DIVISIONS";
}
