// Plays random seasons through the host's own books, and says what their leagues would complain about.

import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { vi } from "vitest";
import { openLeagueHost } from "./league";
import type { World } from "./season-desk";
import { type League, openLeague } from "./season-league";
import type { RaceFate, RoundFate, SeasonStory } from "./season-story";

type Evening = readonly RaceFate[];

/** What is driven in the round's turn, and what after the next one. */
const PLANS: Record<RoundFate, (races: Evening) => [now: readonly Evening[], later: readonly Evening[]]> = {
  driven: (races) => [[races], []],
  postponed: (races) => [[], [races]],
  halfPostponed: ([first, ...others]) => [[[first!]], others.map((race) => [race])],
  stopped: () => [[["stopped", "whole"]], []],
  stoppedUntilNextTime: () => [[["stopped"], ["whole"]], []],
  missed: (races) => [[], [races.map(() => "byHand")]],
};

const FIRST_EVENING = new Date(2026, 2, 1, 21);
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;
const FIRST_LEAGUE = 9;

/** Of leagues that race by turns on one PC. */
export async function playSeasons(stories: readonly SeasonStory[]): Promise<string[]> {
  const folder = await mkdtemp(join(tmpdir(), "tarvel-season-"));
  vi.setSystemTime(FIRST_EVENING);
  const world: World = { folder, host: await openLeagueHost(folder), event: 0, course: [], complaints: [] };
  const { course, complaints } = world;
  const seasons = stories.map((story, at) => eveningsOf(story, openLeague(world, FIRST_LEAGUE + at, story)));
  const weeks = Math.max(...seasons.map(({ length }) => length));
  for (let week = 0; week < weeks && complaints.length === 0; week++) {
    vi.setSystemTime(Date.now() + WEEK_MS);
    for (const evenings of seasons) await evenings[week]?.();
  }
  await world.host.books.close();
  await rm(folder, { recursive: true });
  return complaints.length > 0 ? [...complaints, ...course] : [];
}

function eveningsOf({ rounds }: SeasonStory, league: League): (() => Promise<void>)[] {
  const evenings: (() => Promise<void>)[] = [];
  let late: typeof evenings = [];
  for (const [at, story] of rounds.entries()) {
    const races = Array.from({ length: story.races }, () => "whole" as const);
    const [now, later] = PLANS[story.fate](races).map((plan) =>
      plan.map((fates) => () => league.spend(at + 1, story, fates)),
    ) as [typeof evenings, typeof evenings];
    evenings.push(...now, ...late);
    late = later;
  }
  return [...evenings, ...late];
}
