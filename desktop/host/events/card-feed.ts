// What everybody works with who keeps pages told of the cards that the host itself knows of.

import type { Configuration } from "../../../contract/configuration";
import type { LivePositionsRecord } from "../../../contract/positions";
import type { Region } from "../../../contract/regions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Feed } from "../feed/feed";
import type { Schedule } from "../regions/schedule";
import type { CardsOf } from "../replay/replay";
import type { Timing } from "../timing/timing";
import type { RaceLog } from "./race-log";

export interface NewsroomParts {
  feed: Feed;
  schedule: Schedule;
  raceLog: RaceLog;
  config(): Configuration;
  session(): SessionInfoRecord;
  bestLapDriverOf: Timing["bestLapDriverOf"];
  /** The replay stands at a moment that the host never saw, and has no cards for the regions that follow it. */
  isReplayBlank(): boolean;
  /** The live order as this region's viewers see it, and their class if it is limited to one. */
  viewOf(region: Region): { live: LivePositionsRecord; carClassId: number | undefined };
}

/** Keeps pages told of cards that the host itself knows of. */
export interface CardFeed {
  /** For every live frame, once the log knows it. */
  follow(): void;
  /** What stands now. */
  tell(): void;
  /** For the pages of a region that follows the replay. */
  replayed: CardsOf;
}
