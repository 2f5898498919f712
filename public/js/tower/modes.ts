// Lets the tower's timed modes come and go during a race. The rules of their queue stand in `mode-cycle-logic`.

import type { PositionsMeta } from "../../../contract/positions";
import { appendUniqueTowerModes, takeNextTowerMode, towerModesDue } from "./mode-cycle-logic";
import { state, type TowerDisplayMode } from "./state";

/** No timed mode starts so close to the end of a race. */
const LAST_LAPS = 1;
const LAST_SECONDS = 120;

/** With every frame: the leader may have begun a lap on which a mode falls due. */
export function startDueModes({ mode, leaderLap }: PositionsMeta, now: number): void {
  if (!state.towerAutoMode || state.towerModeManual || mode !== "RACE" || !(leaderLap > 0)) return;
  const isFirstSight = state._prevLeaderLap === -1;
  if (!isFirstSight && leaderLap <= state._prevLeaderLap) return;
  state._prevLeaderLap = leaderLap;
  if (isFirstSight || leaderLap <= 1 || isNearFinish(leaderLap)) return;

  const due = towerModesDue(leaderLap, {
    tyreInterval: state.towerTyreInterval,
    pitInterval: state.towerPitInterval,
    nameInterval: state.towerNameInterval,
    bestLapInterval: state.towerBestLapInterval,
    lastLapInterval: state.towerLastLapInterval,
  });
  state.towerModeQueue = appendUniqueTowerModes(state.towerModeQueue, state.towerMode, due);
  if (state.towerMode === "normal" && state.towerModeQueue.length > 0) showNextMode(now);
}

export function endExpiredMode(now: number): void {
  const isTimed = state.towerMode !== "normal" && state.towerModeTs > 0;
  if (state.towerAutoMode && isTimed && now - state.towerModeTs >= state.towerModeDuration) showNextMode(now);
}

/** A mode that stays until something else is chosen. */
export function showUntimed(mode: TowerDisplayMode): void {
  state.towerMode = mode;
  state.towerModeTs = 0;
  state.towerModeQueue = [];
}

export function resetModes(): void {
  showUntimed("normal");
  state._prevLeaderLap = -1;
}

function showNextMode(now: number): void {
  const { mode, queue } = takeNextTowerMode(state.towerModeQueue);
  state.towerMode = mode;
  state.towerModeQueue = queue;
  state.towerModeTs = mode === "normal" ? 0 : now;
}

function isNearFinish(leaderLap: number): boolean {
  if (state.raceIsLapBased) {
    return Number(state.sessionLapsTotal) > 0 && leaderLap >= state.sessionLapsTotal! - LAST_LAPS;
  }
  return state.sessionTimeRemain !== null && state.sessionTimeRemain < LAST_SECONDS;
}
