// The tower's hooks for its battle panel. There is no panel yet: no battle is ever found.

import type { TowerConfigMessage } from "../../../contract/feed";
import type { MaybeClock } from "../playback-clock";
import type { PositionEntry } from "./rows";

/** Takes the battle's fields out of the tower's settings. */
export function applyBattleConfig(_settings: Partial<TowerConfigMessage>): void {}

export function setBattleManual(_isOn: boolean): void {}

export function resetBattle(): void {}

/** `respectEnabled`: a replay drives the tower, and the operator's manual battle does not count. */
export function updateBattle(_positions: readonly PositionEntry[], _respectEnabled: boolean): void {}

/** The cars that the panel shows; the list leaves them out. */
export function selectedBattleCars(): ReadonlySet<number> {
  return new Set();
}

export function renderBattle(): void {}

export function captureBattlePresentation(_now = Date.now()): unknown {
  return null;
}

export function restoreBattlePresentation(
  _stored: unknown,
  _positions: readonly PositionEntry[],
  _clock: MaybeClock,
): void {}
