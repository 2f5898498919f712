// A slower class drives fewer laps than the race has, and how many may be settled by a tenth of a second.

import { expect, test } from "vitest";
import type { SessionInfoRecord } from "../../../contract/session-info";
import {
  MAX_CARS,
  SESSION_FLAG_BITS,
  SESSION_STATES,
  type Telemetry,
  UNLIMITED_LAPS,
  UNLIMITED_SECONDS,
} from "../../../contract/telemetry";
import { createTiming } from "./timing";

const RACE_LAPS = 20;
const LAP_S = 85;
const WON_AT = RACE_LAPS * LAP_S;
const SLOWER_CLASS = 2;
const SLOWER_LAPS = 19;
const FRAME_S = 1 / 4;

const DOCUMENT: SessionInfoRecord = {
  WeekendInfo: { TrackLength: "4.00 km" },
  SessionInfo: { Sessions: [{ SessionNum: 0, SessionType: "Race" }] },
  DriverInfo: {
    Drivers: [1, SLOWER_CLASS].map((CarClassID, CarIdx) => ({
      CarIdx,
      UserName: `Driver ${"AB"[CarIdx]}${"ab"[CarIdx]}`,
      CarClassID,
      CarClassEstLapTime: LAP_S + 4 * CarIdx,
    })),
  },
};

/** Nobody drives all laps alike: they lose a second, and win it back until the race is over. */
const uneven = (laps: number, time: number) => laps + 0.012 * Math.sin((time / WON_AT) * 16 * Math.PI);

function frameAt(time: number, lateS: number, isTimed: boolean): Telemetry {
  const driven = [uneven(time / LAP_S, time), uneven((time / (WON_AT + lateS)) * SLOWER_LAPS, time)];
  const list = <Value>(none: Value, read: (laps: number) => Value) =>
    Array.from({ length: MAX_CARS }, (_, carIdx) => (carIdx in driven ? read(driven[carIdx]!) : none));
  const isOnLastLap = time > WON_AT - LAP_S - 7;
  return {
    SessionNum: 0,
    SessionUniqueID: 1,
    SessionTime: time,
    SessionTimeRemain: isTimed ? Math.max(0, WON_AT - 30 - time) : UNLIMITED_SECONDS,
    SessionState: time < WON_AT - 11 ? SESSION_STATES.racing : SESSION_STATES.checkered,
    SessionFlags: isOnLastLap ? SESSION_FLAG_BITS.white : 0,
    SessionLapsTotal: isTimed ? UNLIMITED_LAPS : RACE_LAPS,
    CarIdxLap: list(-1, (laps) => Math.floor(laps) + 1),
    CarIdxLapCompleted: list(-1, Math.floor),
    CarIdxLapDistPct: list(-1, (laps) => laps - Math.floor(laps)),
    CarIdxTrackSurface: list<number>(-1, () => 3),
    CarIdxOnPitRoad: list(false, () => false),
    CarIdxPosition: list(0, () => 0),
  } as unknown as Telemetry;
}

test.each(
  [false, true].flatMap((isTimed) =>
    [-8, -0.6, -0.1, 0.1, 0.6, 8].map((lateS): [string, number, boolean] => [
      isTimed ? "against the clock" : "over laps",
      lateS,
      isTimed,
    ]),
  ),
)(
  "%s, a class leader who comes to the line %s s after the winner hears once of his last lap",
  (_, lateS, isTimed) => {
    const timing = createTiming();
    const told: string[] = [];
    for (let time = WON_AT - 5 * LAP_S; time < WON_AT + LAP_S + 15; time += FRAME_S) {
      timing.step(frameAt(time, lateS, isTimed), DOCUMENT);
      const { meta } = timing.positionsOfClass(SLOWER_CLASS);
      const isLast = (meta.sessionFlags & SESSION_FLAG_BITS.white) !== 0;
      const now = meta.isCheckered ? "over" : isLast ? "last lap" : "on";
      if (now !== told.at(-1)) told.push(now);
    }
    // So close to the line nobody can know it before.
    const isOpen = lateS > 0 && lateS < 2;
    expect(told).toEqual(isOpen ? ["on", "over"] : ["on", "last lap", "over"]);
  },
);
