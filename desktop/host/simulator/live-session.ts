// Which session the simulator is in: its document, and the moments at which another one begins.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { SESSION_STATES, type Telemetry } from "../../../contract/telemetry";
import { sessionModeForTiming } from "../../../public/js/laptiming/session-info";
import { isSpectatorFlag } from "../../../public/js/spectator-filter";
import { readSessionText } from "./session-text";
import type { SimulatorFrame } from "./simulator";

/**
 * `next` is the race after the qualifying; `restarted` also stands for another event altogether. `replayed` frames show
 * the race as it was: the simulator may turn its clock and cars back while somebody looks at its replay.
 */
export type SessionTurn = "same" | "next" | "restarted" | "replayed";

export interface LiveSession {
  readonly record: SessionInfoRecord;
  /** Nothing while the operator only watches. */
  readonly playerClassId: number | undefined;
  take(frame: SimulatorFrame): SessionTurn;
}

const REPLAY_FRAMES_A_SECOND = 60;

/** `complete` adds to the simulator's document what it leaves out. */
export function createLiveSession(
  log: (line: string) => void = () => {},
  complete = (record: SessionInfoRecord) => record,
): LiveSession {
  let record: SessionInfoRecord = {};
  let hasSkipped = false;
  let last: Telemetry | undefined;

  /** The first session that the host sees begins for it, unless it was started again in the middle of a race. */
  function firstTurn({ SessionNum, SessionState }: Telemetry): SessionTurn {
    const isRace = sessionModeForTiming(record, SessionNum) === "RACE";
    return isRace && SessionState >= SESSION_STATES.racing ? "same" : "next";
  }

  function tellOfSkipped(line: string): void {
    // The document comes every few seconds, with the same lines in it.
    if (!hasSkipped) log(`Tarvel leaves out what it can't read of the session: ${JSON.stringify(line)}`);
    hasSkipped = true;
  }

  return {
    get record() {
      return record;
    },
    get playerClassId() {
      return playerClassOf(record);
    },
    take({ telemetry, sessionText }) {
      // A document that can't be read leaves the last one in force.
      const document = sessionText === undefined ? undefined : readSessionText(sessionText, tellOfSkipped);
      if (document) record = complete(document);
      // A replay file has no live moment to go back from: there, the tape is the race.
      const hasLiveMoment = record.WeekendInfo?.SimMode !== "replay";
      if (last && hasLiveMoment && isReplayOf(last, telemetry)) return "replayed";
      const turn = last ? turnBetween(last, telemetry) : firstTurn(telemetry);
      last = telemetry;
      return turn;
    },
  };
}

export function playerClassOf({ DriverInfo }: SessionInfoRecord): number | undefined {
  const own = DriverInfo?.Drivers?.find((driver) => driver.CarIdx === DriverInfo.DriverCarIdx);
  return isSpectatorFlag(own?.IsSpectator) ? undefined : own?.CarClassID;
}

/** A restart turns the clock back too, but then the simulator stands at the end of its tape. */
function isReplayOf(live: Telemetry, now: Telemetry): boolean {
  const isBehind = now.ReplayFrameNumEnd > REPLAY_FRAMES_A_SECOND;
  const wasEarlier =
    now.SessionNum < live.SessionNum ||
    (now.SessionNum === live.SessionNum && now.SessionTime < live.SessionTime - 1);
  return isBehind && wasEarlier && now.SessionUniqueID === live.SessionUniqueID;
}

function turnBetween(before: Telemetry, now: Telemetry): SessionTurn {
  const isOtherEvent = now.SessionUniqueID !== before.SessionUniqueID;
  // The clock starts again with each session of an event, so only within one session does it tell of a restart.
  const wentBack = now.SessionNum === before.SessionNum && now.SessionTime < before.SessionTime - 1;
  if (isOtherEvent || wentBack || now.SessionNum < before.SessionNum) return "restarted";
  return now.SessionNum > before.SessionNum ? "next" : "same";
}
