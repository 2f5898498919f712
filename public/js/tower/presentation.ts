// What the tower shows at one moment, so that a replay can show it again.

import type { PlaybackClock } from "../../../contract/feed";
import type { PositionEntry } from "../common/places";
import { type BattlePresentation, captureBattlePresentation, restoreBattlePresentation } from "./battle";
import { restoreMode } from "./modes";
import type { PositionArrowState } from "./position-arrow-logic";
import { captureArrowPresentation, restoreArrowPresentation } from "./position-arrows";
import { type CapturedMotion, captureRowMotion, restoreRowMotion } from "./row-motion";
import { PB_FLASH_MS } from "./rows";
import { improvedAt, previousBestLap, state, type TowerDisplayMode } from "./state";

interface TowerPresentation {
  towerMode: TowerDisplayMode;
  towerModeElapsedMs: number;
  towerModeQueue: TowerDisplayMode[];
  prevLeaderLap: number;
  previousBestLap: [carIdx: number, lapTime: number][];
  improved: [carIdx: number, lapTime: number, remainingMs: number][];
  battle: BattlePresentation;
  arrows: PositionArrowState;
  rowMotion: CapturedMotion[];
}

export function captureTowerPresentation(now = performance.now()): TowerPresentation {
  return {
    towerMode: state.towerMode,
    towerModeElapsedMs: state.towerModeTs > 0 ? Math.max(0, now - state.towerModeTs) : 0,
    towerModeQueue: [...state.towerModeQueue],
    prevLeaderLap: state._prevLeaderLap,
    previousBestLap: [...previousBestLap],
    improved: [...improvedAt]
      .map(([carIdx, { ts, lapTime }]): [number, number, number] => [
        carIdx,
        lapTime,
        PB_FLASH_MS - (now - ts),
      ])
      .filter(([, , remainingMs]) => remainingMs > 0),
    battle: captureBattlePresentation(now),
    arrows: captureArrowPresentation(now),
    rowMotion: captureRowMotion(),
  };
}

export function restoreTowerPresentation(
  stored: Partial<TowerPresentation>,
  positions: readonly PositionEntry[],
  clock: PlaybackClock | null,
): void {
  const now = performance.now();
  const { towerModeElapsedMs = 0, prevLeaderLap = -1, improved = [] } = stored;
  restoreMode({
    towerMode: stored.towerMode ?? "normal",
    towerModeTs: towerModeElapsedMs > 0 ? Math.max(1, now - towerModeElapsedMs) : 0,
    towerModeQueue: [...(stored.towerModeQueue ?? [])],
    _prevLeaderLap: prevLeaderLap,
  });
  refill(previousBestLap, stored.previousBestLap ?? []);
  refill(
    improvedAt,
    improved.map(([carIdx, lapTime, remainingMs]) => [
      carIdx,
      { lapTime, ts: now - (PB_FLASH_MS - remainingMs) },
    ]),
  );
  restoreArrowPresentation(stored.arrows, clock, now);
  restoreRowMotion(stored.rowMotion, clock);
  restoreBattlePresentation(stored.battle, positions, clock);
}

function refill<Value>(map: Map<number, Value>, entries: Iterable<[number, Value]>): void {
  map.clear();
  for (const [key, value] of entries) map.set(key, value);
}
