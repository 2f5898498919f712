// The result of a session: the winner, for races the podium, and then everybody.

import type { RaceResultsShow, ResultRow } from "../../contract/feed";
import { inCapitals } from "./common/drivers";
import { openStandingsPage } from "./standings-presenter";
import type { StandingsRow, StandingsView } from "./standings-screen";

const CELL_CLASS: Record<ResultRow["cells"][number]["kind"], string> = {
  bestLap: "sm__best-lap",
  time: "sm__time",
  points: "championship__points",
  tyre: "sm__tyre",
};
/** With the columns that every table has. */
const ALL_COLUMNS = 6;

openStandingsPage("raceresults", {
  show: "RaceResultsShow",
  view: viewOf,
  minDurationMs: 20_000,
  mayHaveWinnerCard: true,
});

function viewOf(show: RaceResultsShow): StandingsView | null {
  const { pages, columns = [], timed, cardTitle = "", eventName = "", track = "" } = show;
  if (!pages?.[0]?.length) return null;
  const round = show.round ? `ROUND ${show.round}` : "";
  return {
    kind: "results",
    timed,
    modifier: !timed && columns.length < ALL_COLUMNS ? "sm--no-points" : "",
    logo: show.logo,
    cardLines: [cardTitle],
    kickerAbove: [round && eventName ? `${round} · ` : round, inCapitals(eventName)],
    script: show.script,
    series: show.seriesName ?? "",
    scope: [round, inCapitals(track)].filter(Boolean).join(" · "),
    title: show.title ?? "",
    featuredTitle: show.featuredTitle ?? "",
    featured: show.featured,
    // Nobody has won yet where it says nothing.
    winnerCard: Boolean(show.featuredTitle),
    podium: show.podium,
    columns,
    pages: pages.map((rows) => rows.map((row) => row && rowOf(row))),
  };
}

function rowOf(result: ResultRow): StandingsRow {
  const { cells: values = [] } = result;
  const cells = values.map(({ kind, text }) => ({
    className: kind === "tyre" ? `${CELL_CLASS.tyre} sm__tyre--${text.toLowerCase()}` : CELL_CLASS[kind],
    text,
  }));
  return { ...result, cells };
}
