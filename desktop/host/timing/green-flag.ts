// How soon a race gets its green flag. Lights begin a standing start. A rolling one follows a formation lap, and there the same lights
// are on from the grid to the line, and tell nothing.

import { SESSION_FLAG_BITS, SESSION_STATES } from "../../../contract/telemetry";
import { isAway } from "./car";
import type { TimedSession } from "./session";

const LIGHTS = SESSION_FLAG_BITS.startReady | SESSION_FLAG_BITS.startSet;
/** Those that were recorded took 80 to 130 s. */
const SHORTEST_FORMATION_S = 80;
/** On their way from the grid, cars may still be behind the line. Those at the end of the lap come under a flag of their own. */
const NEARLY_ROUND = 0.9;

/** At least so many; undefined where nobody knows. */
export function secondsToGreen(session: TimedSession): number | undefined {
  const { mode, frame, document } = session;
  const { SessionState, SessionFlags, SessionTimeRemain } = frame;
  if (mode !== "RACE" || SessionState >= SESSION_STATES.racing) return undefined;
  if (SessionState === SESSION_STATES.paradelaps) return secondsToLine(session);
  const isStanding = Boolean(document.WeekendInfo?.WeekendOptions?.StandingStart);
  if (isStanding && (SessionFlags & LIGHTS) !== 0) return 0;
  // On the grid the clock counts down to the lights, and between two of its steps it says nothing.
  if (SessionTimeRemain <= 0) return undefined;
  return SessionTimeRemain + (isStanding ? 0 : SHORTEST_FORMATION_S);
}

/** Behind the pace car a lap takes them longer than in the race, and on short circuits they drive more than one. */
function secondsToLine({ frame, order }: TimedSession): number | undefined {
  if ((frame.SessionFlags & SESSION_FLAG_BITS.greenHeld) !== 0) return 0;
  const leader = order.find((car) => !isAway(car));
  const share = leader?.progress.lapDistPct ?? 1;
  if (!leader || share >= NEARLY_ROUND) return undefined;
  return Math.max(SHORTEST_FORMATION_S, leader.entrant.classLapTime) * (1 - share);
}
