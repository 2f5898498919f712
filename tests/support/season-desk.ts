// What is at hand of a league in the random seasons: the host and the season's file on one side, and on the other a sheet of paper.

import { vi } from "vitest";
import { type driveRace, editSeason, type LeagueHost, seasonPath, type WrittenSeason } from "./league";
import type { Evening } from "./season-complaints";
import { openSheet, type Race } from "./season-sheet";
import type { SeasonStory } from "./season-story";

/** One PC, on which several leagues may race by turns. */
export interface World {
  folder: string;
  host: LeagueHost;
  event: number;
  /** What has happened, for whoever looks for a cause. */
  course: string[];
  complaints: string[];
}

export type Desk = ReturnType<typeof openDesk>;

const TRACKS = ["Spa", "Monza", "Imola", "Suzuka", "Sebring", "Silverstone", "Daytona"];
export const trackOf = (round: number) => TRACKS[(round - 1) % TRACKS.length]!;
const LOOKS_EVERY_MS = 1001;

export function openDesk(world: World, id: number, story: SeasonStory) {
  const { rounds, hasCalendar, countedRounds = rounds.length } = story;
  // Without a calendar, it has those rounds alone of which something has to be said.
  const calendar = rounds.flatMap(({ worth, fate, races }, at) => {
    const isHalved = fate === "halfPostponed";
    const planned = { round: at + 1, track: trackOf(at + 1), worth, ...(isHalved && { races }) };
    return hasCalendar || isHalved ? [planned] : [];
  });
  const worthOf = (round: number) => calendar.find((planned) => planned.round === round)?.worth ?? 1;

  const desk = {
    world,
    id,
    story,
    calendar,
    sheet: openSheet({ countedRounds, worthOf }),
    /** Also those that don't count. */
    races: [] as Race[],
    tonight: undefined as (Evening & Pick<ReturnType<typeof driveRace>, "again">) | undefined,
    path: () => seasonPath(world.folder, id),
    note: (what: string) => void world.course.push(`league ${id}: ${what}`),
    complain: (what: string) => void world.complaints.push(`league ${id}: ${what}`),
    /** The host does so once a second, and says in the next frame what has changed in the file. */
    async look(): Promise<void> {
      for (let looks = 0; looks < 2; looks++) {
        vi.advanceTimersByTime(LOOKS_EVERY_MS);
        await world.host.read(id);
        desk.tonight?.again(world.host);
        await world.host.books.close();
      }
      desk.tonight?.again(world.host);
    },
    async edit(change: (season: WrittenSeason) => void): Promise<void> {
      await editSeason(world.folder, change, id);
      await desk.look();
    },
  };
  return desk;
}
