// Knows the running event again when the host is started in the middle of it.

import { join } from "node:path";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";
import { numberIn } from "../../../public/js/session-document";
import { createRaceFile, type Memory, type RaceMark } from "./race-file";

export interface RaceKeeper {
  /** For every live frame, before anybody else has it. True when the memories now hold what was kept of its event. */
  follow(telemetry: Telemetry, session: SessionInfoRecord): boolean;
  /** Writes what is not on disk yet. */
  close(): Promise<void>;
}

export interface RaceKeeperParts {
  dataFolder: string;
  memories: Record<string, Memory>;
  complain(reason: string): void;
  saveEveryMs?: number;
}

/** As exactly as a simulator's clock runs beside the one on the wall. */
const CLOCKS_AGREE_S = 60;

export function createRaceKeeper({ dataFolder, ...parts }: RaceKeeperParts): RaceKeeper {
  let now: Telemetry | undefined;
  const markOf = (telemetry: Telemetry | undefined): RaceMark => ({
    sessionNum: telemetry?.SessionNum ?? -1,
    sessionTime: telemetry?.SessionTime ?? 0,
    wallMs: Date.now(),
  });
  const file = createRaceFile({ folder: join(dataFolder, "races"), mark: () => markOf(now), ...parts });

  return {
    follow(telemetry, { WeekendInfo = {} }) {
      const isOther = telemetry.SessionUniqueID !== now?.SessionUniqueID;
      let isKnown = false;
      // A tape can be wound back at any time, and would overwrite the race that it shows.
      if (isOther && WeekendInfo.SimMode === "replay") void file.close();
      else if (isOther) {
        const eventId = Math.trunc(numberIn(WeekendInfo.SubSessionID) || 0);
        // Who drives alone has no number. The clock then tells whether it is still the same session.
        const name =
          eventId > 0 ? String(eventId) : `alone-${Math.trunc(numberIn(WeekendInfo.TrackID) || 0)}`;
        isKnown = file.open(name, (last) => eventId > 0 || isContinued(last, markOf(telemetry)));
      }
      now = telemetry;
      return isKnown;
    },
    close: file.close,
  };
}

function isContinued(last: RaceMark, now: RaceMark): boolean {
  const passedS = (now.wallMs - last.wallMs) / 1000;
  return (
    now.sessionNum === last.sessionNum &&
    Math.abs(now.sessionTime - last.sessionTime - passedS) < CLOCKS_AGREE_S
  );
}
