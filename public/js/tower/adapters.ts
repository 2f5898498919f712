// Takes what the host says of the session into the tower's state. Whether it is live or replayed is decided elsewhere.

import type { PositionsMeta } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { SESSION_FLAG_BITS } from "../../../contract/telemetry";
import { readDrivers } from "../common/drivers";
import { dynamicField, unwrapSessionInfo } from "../common/session-document";
import { buildTyreMap } from "../driver-format";
import { updateSeriesLogo } from "./header";
import { driverByIdx, improvedAt, newRace, previousBestLap, state, tyres } from "./state";
import { resolveSessionTimeRemain } from "./timer-logic";

const CAUTION_BITS = SESSION_FLAG_BITS.caution | SESSION_FLAG_BITS.cautionWaving;
const YELLOW_BITS = SESSION_FLAG_BITS.yellow | SESSION_FLAG_BITS.yellowWaving | CAUTION_BITS;

export function applySessionInfo(sessionInfo: SessionInfoRecord | null): void {
  const drivers = readDrivers(sessionInfo, driverByIdx);
  driverByIdx.clear();
  for (const [carIdx, driver] of drivers) driverByIdx.set(carIdx, driver);
  const { DriverInfo, WeekendInfo } = unwrapSessionInfo(sessionInfo);
  tyres.map = buildTyreMap(DriverInfo?.DriverTires, dynamicField);
  updateSeriesLogo(WeekendInfo ?? null);
}

export function applySession(meta: PositionsMeta): void {
  const hasFlag = (bits: number) => (meta.sessionFlags & bits) !== 0;
  Object.assign(state, {
    mode: meta.mode,
    sessionState: meta.sessionState,
    sessionTime: meta.sessionTime,
    sessionLapsTotal: meta.sessionLapsTotal || state.sessionLapsTotal,
    sessionLapsRemainEx: meta.sessionLapsRemainEx,
    camCarIdx: meta.camCarIdx,
    leaderLaps: meta.leaderLap,
    raceIsLapBased: meta.raceIsLapBased,
    preStart: meta.preStart,
    raceOver: meta.raceOver,
    showGaps: meta.showGaps,
    isCheckered: meta.isCheckered || meta.raceOver,
    isGreen: hasFlag(SESSION_FLAG_BITS.green),
    isYellow: hasFlag(YELLOW_BITS),
    isCaution: hasFlag(CAUTION_BITS),
    isLastPacedLap: hasFlag(CAUTION_BITS) && hasFlag(SESSION_FLAG_BITS.oneLapToGreen),
    isWhite: hasFlag(SESSION_FLAG_BITS.white),
    isRed: hasFlag(SESSION_FLAG_BITS.red),
    trackHazard: meta.trackHazard,
  } satisfies Partial<typeof state>);
  const remain = resolveSessionTimeRemain({
    mode: state.mode,
    sessionState: state.sessionState,
    rawRemain: meta.sessionTimeRemain,
    sessionTime: meta.sessionTime,
    sessionTimeTotal: meta.sessionTimeTotal,
    previous: state.sessionTimeRemain,
  });
  state.sessionTimeRemain = remain ?? state.sessionTimeRemain;
}

/** What was known of one race says nothing about another one. */
export function resetAdapterState(): void {
  Object.assign(state, newRace());
  previousBestLap.clear();
  improvedAt.clear();
}
