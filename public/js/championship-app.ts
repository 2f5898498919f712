// The championship: who leads, by how much, and what the others need.

import type { ChampionshipRow, ChampionshipShow } from "../../contract/feed";
import { isTeamName } from "./driver-format-core";
import { gainNeeded, placeTitle, scopeText } from "./standings/season-scope";
import { openStandingsPage } from "./standings-presenter";
import type { StandingsRow, StandingsView } from "./standings-screen";

// In hundredths of the picture's width: the size of dropped points, the room for them, and a character of size 1.
const DROPS_SIZE = 1.08;
const DROPS_WIDTH = 11.1;
const DROPS_ADVANCE = 0.55;

openStandingsPage("championship", { show: "ChampionshipShow", view: viewOf, defaultDurationMs: 40_000 });

function viewOf(show: ChampionshipShow): StandingsView | null {
  const { pages, round = 0, seriesName = "", logo, featured } = show;
  if (!pages?.[0]?.length) return null;
  const areTeams = isTeamName(pages[0][0]?.name ?? "");
  const whose = areTeams ? "TEAMS'" : "DRIVERS'";
  return {
    kind: "championship",
    logo,
    cardLines: [whose, "CHAMPIONSHIP"],
    kicker: [round > 0 ? "STANDINGS AFTER " : "STANDINGS BEFORE ", `ROUND ${Math.max(1, round)}`],
    series: seriesName,
    scope: scopeText(show),
    title: `${whose} CHAMPIONSHIP`,
    featuredTitle: placeTitle(featured),
    featured,
    columns: ["POS", "", areTeams ? "TEAM" : "DRIVER", "POINTS", "DROPPED", "TO GAIN A PLACE"],
    pages: pages.map((rows) => rows.map((row) => row && rowOf(row))),
  };
}

function rowOf(row: ChampionshipRow): StandingsRow {
  const { points, dropPoints, minToGain } = row;
  const dropped = dropPoints?.join(", ") || "-";
  const size = Math.min(DROPS_SIZE, DROPS_WIDTH / (dropped.length * DROPS_ADVANCE));
  return {
    ...row,
    cells: [
      { className: "championship__points", text: String(points ?? 0) },
      {
        className: "championship__drops",
        text: dropped,
        fontSize: size < DROPS_SIZE ? `${size.toFixed(3)}rem` : undefined,
      },
      { className: "championship__min-gain", text: gainNeeded(minToGain) },
    ],
  };
}
