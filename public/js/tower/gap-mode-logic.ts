// Whether the tower counts gaps from the leader or from the car ahead.

import type { GapMode } from "./state";

const GAP_MODES: readonly GapMode[] = ["leader", "interval", "both"];

export function normalizeTowerGapMode(mode: unknown): GapMode {
  return GAP_MODES.find((known) => known === mode) ?? "leader";
}

/** What the gap column counts from at this moment: "both" changes over every so many laps or minutes of a race. */
export function resolveTowerGapMode({
  mode = "leader",
  sessionMode = "RACE",
  cycleUnit = "laps",
  cycleValue = 5,
  leaderLap = 0,
  sessionTime = 0,
}: {
  mode?: unknown;
  sessionMode?: string;
  cycleUnit?: string;
  cycleValue?: number;
  leaderLap?: number;
  sessionTime?: number;
} = {}): Exclude<GapMode, "both"> {
  if (sessionMode.toUpperCase() !== "RACE") return "leader";
  const chosen = normalizeTowerGapMode(mode);
  if (chosen !== "both") return chosen;
  const period = Math.max(1, Number(cycleValue) || 1);
  const progress = Math.max(0, cycleUnit === "minutes" ? sessionTime / 60 : leaderLap) || 0;
  return Math.floor(progress / period) % 2 === 0 ? "leader" : "interval";
}
