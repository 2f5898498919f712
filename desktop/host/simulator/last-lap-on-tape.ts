// A saved replay doesn't show the white flag of a race against the clock. Its results, its clock and the rest of the tape tell which lap
// is the last one.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { SESSION_STATES, type Telemetry } from "../../../contract/telemetry";
import { sessionModeForTiming } from "../../../public/js/laptiming/session-info";
import { driversOf } from "../drivers";
import { secondsBehind } from "./tape";

/** Nobody who gets to the end of a lap takes that much longer for it than for others. */
const SLOWEST = 1.5;
const AT_LINE = 0.99;
const USUAL_LAP_S = 90;

/** With the simulator's own document, whose results are those of the tape's end. */
export function isOnLastLap(telemetry: Telemetry, session: SessionInfoRecord): boolean {
  const { SessionNum, SessionState, SessionTimeRemain, CarIdxLapCompleted, CarIdxLapDistPct } = telemetry;
  if (SessionState < SESSION_STATES.racing || sessionModeForTiming(session, SessionNum) !== "RACE")
    return false;
  const running = session.SessionInfo?.Sessions?.find((other) => other.SessionNum === SessionNum);
  const results = running?.ResultsPositions ?? [];
  const lapsInAll = Math.max(0, ...results.map(({ LapsComplete = 0 }) => LapsComplete));
  const laps = Math.max(...CarIdxLapCompleted);
  // Nobody has come to the start line yet, or others follow on this lap.
  if (laps < 0 || laps < lapsInAll - 1) return false;

  const leaders = CarIdxLapDistPct.flatMap((share, carIdx) => {
    const isOnLap = share >= 0 && CarIdxLapCompleted[carIdx] === laps;
    const lapTime = isOnLap ? lapTimeOf(carIdx, telemetry, session) : 0;
    return isOnLap ? [{ share, lapTime, toLineS: (1 - share) * lapTime }] : [];
  });
  // The tape may also end during a race. If this one went on, somebody would have driven another lap before that.
  const isFollowedByNone = leaders.some(({ share, lapTime, toLineS }) => {
    // Right at the line it may still be that of the lap before.
    const restS = secondsBehind(telemetry) - (share > AT_LINE ? lapTime : toLineS);
    return restS > SLOWEST * lapTime;
  });
  const isLastKnown = laps === lapsInAll - 1 && isFollowedByNone;
  return isLastKnown || SessionTimeRemain < Math.min(...leaders.map(({ toLineS }) => toLineS));
}

function lapTimeOf(carIdx: number, { CarIdxBestLapTime }: Telemetry, session: SessionInfoRecord): number {
  const best = CarIdxBestLapTime[carIdx] ?? 0;
  return best > 0 ? best : driversOf(session).get(carIdx)?.classLapTime || USUAL_LAP_S;
}
