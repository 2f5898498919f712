// What is true at this very moment, whether or not anybody was told: who leads, whose lap is the fastest, how many laps are to go.

import type { Configuration } from "../../../contract/configuration";
import type { LivePositionsRecord } from "../../../contract/positions";
import { rivalOf } from "./last-four-laps";
import { isDrsEnabled, type News, newsRules } from "./news";
import type { LapBooks } from "./official-laps";
import { knownLapsToGo } from "./race-left";

/** Nothing for what happens in a moment and is over, such as a penalty. */
export function presentNews(
  kind: News["kind"],
  live: LivePositionsRecord,
  config: Configuration,
  known: { laps: LapBooks; chosenRival: number | undefined },
): News | undefined {
  const { positions, meta } = live;
  const { sessionTime: at, sessionBestLapCarIdx, sessionBestLapTime: lapTime, isCheckered } = meta;
  if (!positions[0]) return undefined;
  const { carIdx, isFinished, isDisqualified } = positions[0];
  if (kind === "fastestLap" && sessionBestLapCarIdx !== undefined && lapTime !== undefined)
    return { at, kind, carIdx: sessionBestLapCarIdx, lapTime };
  if (meta.mode !== "RACE" || meta.preStart) return undefined;
  if (kind === "racewinner" && isFinished && !isDisqualified) return { at, kind, carIdx };
  if (kind === "last4laps") return comparisonNow(live, known);
  if (isCheckered) return undefined;
  if (kind === "newRaceLeader") return { at, kind, carIdx };
  if (kind === "drsEnable" && isDrsEnabled(meta, newsRules(config))) return { at, kind };
  const laps = kind === "lapsToGo" ? knownLapsToGo(live) : undefined;
  return laps === undefined ? undefined : { at, kind: "lapsToGo", laps };
}

/** Of the car on camera, over the laps that it has in common with its rival. */
function comparisonNow(
  live: LivePositionsRecord,
  { laps, chosenRival }: { laps: LapBooks; chosenRival: number | undefined },
): News | undefined {
  const { sessionTime: at, camCarIdx: carIdx } = live.meta;
  const rivalCarIdx = chosenRival ?? rivalOf(carIdx, live);
  if (rivalCarIdx === undefined) return undefined;
  const newestLaps = [carIdx, rivalCarIdx].map((car) => laps.get(car)?.laps.at(-1)?.lap ?? 0);
  return { at, kind: "last4laps", carIdx, rivalCarIdx, endLap: Math.min(...newestLaps) };
}

/** Whenever it was told. */
export function isSameNews({ at: _, ...now }: News, told: News): boolean {
  return Object.entries(now).every(([fact, value]) => told[fact as keyof News] === value);
}
