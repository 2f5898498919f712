// Which session the simulator is in: its document, and the moments at which another one begins.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { SESSION_STATES, type Telemetry } from "../../../contract/telemetry";
import { sessionModeForTiming } from "../../../public/js/laptiming/session-info";
import { isSpectatorFlag } from "../../../public/js/spectator-filter";
import { readSessionText } from "./session-text";
import type { SimulatorFrame } from "./simulator";

/** `next` is the race after the qualifying; `restarted` also stands for another event altogether. */
export type SessionTurn = "same" | "next" | "restarted";

export interface LiveSession {
  readonly record: SessionInfoRecord;
  /** Nothing while the operator only watches. */
  readonly playerClassId: number | undefined;
  take(frame: SimulatorFrame): SessionTurn;
}

export function createLiveSession(): LiveSession {
  let record: SessionInfoRecord = {};
  let last: Telemetry | undefined;

  /** The first session that the host sees begins for it, unless it was started again in the middle of a race. */
  function firstTurn({ SessionNum, SessionState }: Telemetry): SessionTurn {
    const isRace = sessionModeForTiming(record, SessionNum) === "RACE";
    return isRace && SessionState >= SESSION_STATES.racing ? "same" : "next";
  }

  return {
    get record() {
      return record;
    },
    get playerClassId() {
      const { DriverCarIdx, Drivers } = record.DriverInfo ?? {};
      const own = Drivers?.find((driver) => driver.CarIdx === DriverCarIdx);
      return isSpectatorFlag(own?.IsSpectator) ? undefined : own?.CarClassID;
    },
    take({ telemetry, sessionText }) {
      // A document that can't be read leaves the last one in force.
      if (sessionText !== undefined) record = readSessionText(sessionText) ?? record;
      const turn = last ? turnBetween(last, telemetry) : firstTurn(telemetry);
      last = telemetry;
      return turn;
    },
  };
}

function turnBetween(before: Telemetry, now: Telemetry): SessionTurn {
  const isOtherEvent = now.SessionUniqueID !== before.SessionUniqueID;
  // The clock starts again with each session of an event, so only within one session does it tell of a restart.
  const wentBack = now.SessionNum === before.SessionNum && now.SessionTime < before.SessionTime - 1;
  if (isOtherEvent || wentBack || now.SessionNum < before.SessionNum) return "restarted";
  return now.SessionNum > before.SessionNum ? "next" : "same";
}
