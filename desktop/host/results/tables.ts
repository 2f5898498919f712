// What the full-screen tables of a season say: the standings, and the points of each round.

import type {
  ChampionshipRow,
  ChampionshipShow,
  PointsByRoundShow,
  RoundsDriver,
  StandingsDriver,
  TimedShow,
} from "../../../contract/feed";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Championship } from "./championship";
import { raceToday } from "./championship";
import { pictureOf } from "./entrants";
import { identityOf, type SeasonDriver } from "./season";
import type { Standing } from "./standings";

/** The schedule adds when, and for how long. */
export type ContentOf<Show extends TimedShow> = Omit<
  Show,
  keyof TimedShow | "preview" | "seriesName" | "logo"
>;

const PAGE_ROWS = 10;
const MOST_ROUNDS = 24;

export function standingsTable(
  { standings, season, camera, division, isUndivided }: Championship,
  { scope, highlightPlayer }: { scope: ChampionshipShow["scope"]; highlightPlayer: boolean },
): ContentOf<ChampionshipShow> {
  const rows = standings.map((standing): ChampionshipRow => {
    const { points, minToGain, scores } = standing;
    const dropPoints = [...scores.values()].filter(({ isDropped }) => isDropped).map((score) => score.points);
    return {
      ...driverOf(standing, highlightPlayer ? camera : undefined),
      points,
      minToGain,
      dropPoints,
    };
  });
  const ownAt = rows.findIndex(({ isCamera }) => isCamera);
  const second = windowAround(rows.slice(PAGE_ROWS), ownAt - PAGE_ROWS, PAGE_ROWS);
  const [leader] = rows;
  return {
    scope,
    division,
    isUndivided,
    featured: leader,
    round: Math.max(...season.races.map(({ round }) => round)),
    pages: [rows.slice(0, PAGE_ROWS), ...(leader && second.length > 0 ? [[leader, ...second]] : [])],
  };
}

export interface RoundsSettings {
  scope: PointsByRoundShow["scope"];
  driverCount: number;
  highlight: "camera" | "leader" | "none";
}

export function pointsByRound(
  { standings, season, camera, division, isUndivided }: Championship,
  { scope, driverCount, highlight }: RoundsSettings,
  session: SessionInfoRecord,
): ContentOf<PointsByRoundShow> {
  const ownAt = highlight === "camera" ? standings.findIndex(({ driver }) => isSame(driver, camera)) : 0;
  const featured = standings[Math.max(0, ownAt)]!;
  const today = raceToday(season, session);
  const driven = new Map(season.races.map((race) => [race.round, race]));
  const isPending = !driven.has(today.round);
  const rounds = [...driven.values(), ...(isPending ? [today] : [])]
    .sort((one, other) => one.round - other.round)
    .slice(-MOST_ROUNDS);
  const drivers = windowAround(standings, Math.max(0, ownAt), driverCount).map(
    (standing): RoundsDriver => ({
      ...driverOf(standing, camera),
      isFeatured: highlight !== "none" && standing === featured,
      points: standing.points,
      minToGain: standing.minToGain,
      scores: rounds.map(({ round }) => {
        const score = standing.scores.get(round);
        if (!score) return { state: driven.has(round) ? "absent" : "pending", points: 0 };
        return { state: score.isDropped ? "dropped" : "scored", points: score.points };
      }),
    }),
  );
  return {
    scope,
    division,
    isUndivided,
    featured: driverOf(featured, camera),
    rounds: rounds.map(({ round: number, track, country }) => ({
      number,
      track,
      country: country || undefined,
      isPending: !driven.has(number),
    })),
    drivers,
    best: season.best,
    drops: Math.max(0, driven.size - (season.best?.counted ?? driven.size)),
  };
}

function driverOf({ driver, rank }: Standing, camera: SeasonDriver | undefined): StandingsDriver {
  return {
    customerId: driver.customerId,
    rank,
    name: driver.name,
    country: driver.country,
    isCamera: isSame(driver, camera),
    carNumber: driver.carNumber,
    carImageUrl: pictureOf(driver),
  };
}

export function isSame(driver: SeasonDriver, other: SeasonDriver | undefined): boolean {
  return other !== undefined && identityOf(driver) === identityOf(other);
}

/** So many rows with this one among them: in the middle, where there are enough on both sides. */
export function windowAround<Row>(rows: readonly Row[], at: number, count: number): Row[] {
  const from = Math.max(0, Math.min(at - Math.floor(count / 2), rows.length - count));
  return rows.slice(from, from + count);
}
