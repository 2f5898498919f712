// Behind the pace car nobody passes anybody. The cars follow each other at first, and whoever is ahead there has the place. Before the
// green flag they form two lanes, of which one may be longer: some drive beside others, or rows ahead of them, without a place won.
// Whoever loses one then does so alone: in the pits, beside the road, or because he falls back while the others keep the pace.

import { TRACK_SURFACES } from "../../../contract/telemetry";
import { type Car, isAway, isFinished } from "./car";
import { isUnderCaution } from "./caution";
import type { TimedSession } from "./session";

/** Two cars side by side would otherwise change places with every frame. */
const OVERTAKEN_M = 1;
/** Those of one row are no further apart, and the next row is. */
const ROW_M = 7;
/** As long the rows still hold after a green flag. */
const ROWS_HOLD_S = 10;
/** Of the cars on the road, so many have one beside them in two lanes. */
const ABREAST_SHARE = 0.2;
/** Nobody wins more than that by his lane. */
const LONGEST_LANE_M = 150;
/** By then one line has become two, and whoever falls back has lost that much time. */
const WAY_M = 400;
const FALLS_BACK_S = 0.4;

/** Whether a car that has come so far ahead of another one has its place. */
export type IsPass = (car: Car, ahead: Car, leadLaps: number) => boolean;

export function passesIn(session: TimedSession): IsPass {
  const { frame, order, roster, startedAt, pacedUntil } = session;
  const metres = (laps: number) => laps * roster.trackLengthM;
  if (!isUnderCaution(frame.SessionFlags)) {
    const haveRowsGone = !(frame.SessionTime - Math.max(startedAt, pacedUntil) < ROWS_HOLD_S);
    return (_car, _ahead, leadLaps) => metres(leadLaps) > (haveRowsGone ? OVERTAKEN_M : ROW_M);
  }
  const line = order.filter(isInLine);
  const inLanes = isTwoAbreast(line, roster.trackLengthM);
  const wayLaps = WAY_M / roster.trackLengthM;
  return (car, ahead, leadLaps) => {
    if (metres(leadLaps) <= ROW_M) return false;
    if (metres(leadLaps) > LONGEST_LANE_M || !isInLine(ahead)) return true;
    return fallsBack(ahead, line[0]!, wayLaps) || (!inLanes && wasAhead(car, ahead, wayLaps));
  };
}

function isInLine(car: Car): boolean {
  return !isAway(car) && !isFinished(car) && !car.isInPit && car.surface === TRACK_SURFACES.OnTrack;
}

function isTwoAbreast(line: readonly Car[], trackLengthM: number): boolean {
  const places = line.map(({ progress }) => progress.lapDistPct * trackLengthM).sort((a, b) => a - b);
  const abreast = places.filter((place, at) => place - places[at - 1]! < ROW_M / 2);
  return abreast.length > ABREAST_SHARE * line.length;
}

function fallsBack({ progress, passed }: Car, leader: Car, wayLaps: number): boolean {
  const behindLeaderS = (laps: number) => passed.timeAt(laps) - leader.passed.timeAt(laps);
  return behindLeaderS(progress.laps) - behindLeaderS(progress.laps - wayLaps) > FALLS_BACK_S;
}

/** Of whoever has just come, nobody knows. */
function wasAhead(car: Car, ahead: Car, wayLaps: number): boolean {
  const from = ahead.progress.laps - wayLaps;
  return !(car.passed.timeAt(from) >= ahead.passed.timeAt(from));
}
