// Who is on pole, as soon as that is settled: when the clock reaches zero, many cars are still on a lap that counts.

import type { LapClock, LivePositions } from "../../../contract/positions";
import { SESSION_STATES } from "../../../contract/telemetry";
import type { News } from "./news";

/** What a qualifying has shown so far. Times are session seconds, NaN until then. */
export interface PoleDesk {
  hasSeenRunning: boolean;
  clockRanOutAt: number;
  settledSince: number;
  toldLapTime: number;
  /** By car, with the tyres of its best lap: it may have others on by the end. */
  bestLaps: Map<number, { time: number; tyreCompound: string | undefined }>;
}

/** Official times come half a second after the line, and may be late. */
const SETTLED_AFTER_S = 2;

export function createPoleDesk(): PoleDesk {
  return {
    hasSeenRunning: false,
    clockRanOutAt: Number.NaN,
    settledSince: Number.NaN,
    toldLapTime: Number.NaN,
    bestLaps: new Map(),
  };
}

/** Once, and again if a late time corrects it. */
export function poleNews(
  desk: PoleDesk,
  { positions, meta }: LivePositions,
  lapClocks: () => Record<number, LapClock>,
): News[] {
  if (meta.mode !== "QUALIFY") return [];
  for (const { carIdx, bestLapTime: time, tyreCompound } of positions) {
    if (time === undefined || desk.bestLaps.get(carIdx)?.time === time) continue;
    desk.bestLaps.set(carIdx, { time, tyreCompound });
  }
  const { sessionTime: at } = meta;
  const hasRunOut = meta.isCheckered || meta.sessionTimeRemain <= 0;
  desk.hasSeenRunning ||= meta.sessionState === SESSION_STATES.racing && !hasRunOut;
  if (!desk.hasSeenRunning || !hasRunOut) return [];
  if (Number.isNaN(desk.clockRanOutAt)) desk.clockRanOutAt = at;

  const { carIdx, bestLapTime: lapTime } = positions[0] ?? {};
  if (carIdx === undefined || lapTime === undefined) return [];
  const clocks = lapClocks();
  const canBeBeaten = positions.some((car) => {
    const clock = clocks[car.carIdx];
    if (!clock || clock.iv || car.lapDistPct < 0 || car.isInPit) return false;
    return clock.ls > 0 && clock.ls < desk.clockRanOutAt && at - clock.ls < lapTime;
  });
  if (canBeBeaten) desk.settledSince = Number.NaN;
  else if (Number.isNaN(desk.settledSince)) desk.settledSince = at;
  if (!(at - desk.settledSince >= SETTLED_AFTER_S) || desk.toldLapTime === lapTime) return [];
  desk.toldLapTime = lapTime;
  return [
    { at, kind: "poleposition", carIdx, lapTime, tyreCompound: desk.bestLaps.get(carIdx)?.tyreCompound },
  ];
}
