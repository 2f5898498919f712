import { expect, test } from "vitest";
import type { LivePositionsRecord, Position, PositionsMeta } from "../../../contract/positions";
import { SESSION_FLAG_BITS, UNLIMITED_LAPS } from "../../../contract/telemetry";
import { lapsToGo } from "./race-left";

const OVER_LAPS = { raceIsLapBased: true, sessionLapsTotal: 20, sessionLapsRemainEx: UNLIMITED_LAPS };
const BY_CLOCK = { raceIsLapBased: false, sessionLapsTotal: 0, sessionLapsRemainEx: UNLIMITED_LAPS };

// The leader is halfway round a lap of 100 seconds.
test.each<[string, Partial<PositionsMeta>, number]>([
  ["over laps", { ...OVER_LAPS, leaderLap: 18 }, 3],
  [
    "in overtime that its own number of laps doesn't know",
    { ...OVER_LAPS, leaderLap: 22, sessionLapsRemainEx: 2 },
    2,
  ],
  ["in overtime that nobody counts", { ...OVER_LAPS, leaderLap: 22 }, 1],
  ["against the clock, of which a lap and a half is left", { ...BY_CLOCK, sessionTimeRemain: 150 }, 3],
  [
    "with the white flag out",
    { ...BY_CLOCK, sessionTimeRemain: 40, sessionFlags: SESSION_FLAG_BITS.white },
    1,
  ],
])("laps to go in a race %s", (_, meta, expected) => {
  const leader = { estTime: 50, lapDistPct: 0.5 } as Position;
  const live = { positions: [leader], meta: { sessionFlags: 0, ...meta } } as LivePositionsRecord;
  expect(lapsToGo(live)).toBe(expected);
});
