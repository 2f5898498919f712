// Keeps the season's books while the host sees races finish, and puts together what its graphics need. What each of them shows
// stands in `season-graphics.ts`.

import type { Configuration } from "../../../contract/configuration";
import type { LivePositions } from "../../../contract/positions";
import type { Region } from "../../../contract/regions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Feed } from "../feed/feed";
import type { Schedule } from "../regions/schedule";
import type { Follower } from "../replay/race-file";
import { raceToday, type SeasonMoment } from "./championship";
import { createEventMemory } from "./event-memory";
import { completedSeasons } from "./known-drivers";
import { createLivePointsCard } from "./live-points-on-air";
import { isHeat, officialClasses } from "./race-result";
import type { SeasonBooks } from "./season-books";
import { provideSeasonGraphics } from "./season-graphics";

export interface SeasonKeeperParts {
  feed: Feed;
  schedule: Schedule;
  books: SeasonBooks;
  dataFolder: string;
  config(): Configuration;
  session(): SessionInfoRecord;
  live(): LivePositions;
  /** The class that a region is limited to, if it is. */
  classOf(region: Region): number | undefined;
}

export interface SeasonKeeper extends Follower {
  /** For every frame, also those from before the host's start. */
  watch(record: SessionInfoRecord): void;
  /** For every live frame, after that. */
  follow(): void;
}

export function createSeasonKeeper(parts: SeasonKeeperParts): SeasonKeeper {
  const { books, session, live } = parts;
  const memory = createEventMemory();
  const seasonOf = completedSeasons(books);
  const livePointsCard = createLivePointsCard({ ...parts, momentOf });
  provideSeasonGraphics({
    ...parts,
    momentOf,
    tyres: memory.tyres,
    livePoints: livePointsCard.contentOf,
  });
  let entered: SessionInfoRecord | undefined;

  function momentOf(carClassId: number | undefined): SeasonMoment {
    const record = session();
    return { session: record, live: live(), camera: memory.camera, carClassId, season: seasonOf(record) };
  }

  /** Once for each document: corrections come with a new one. */
  function enterResult(): void {
    const record = session();
    const { mode, isCheckered, sessionNum } = live().meta;
    if (mode !== "RACE" || !isCheckered || record === entered) return;
    entered = record;
    const classes = officialClasses(record, sessionNum);
    if (classes.length === 0 || isHeat(record, sessionNum)) return;
    books.enter(record, { ...raceToday(books.seasonOf(record), record, sessionNum), classes });
  }

  return {
    watch: (record) => memory.follow(live(), record),
    follow() {
      enterResult();
      livePointsCard.follow(memory.sessionBeganAt);
    },
    standing: memory.standing,
    goOnFrom: memory.goOnFrom,
  };
}
