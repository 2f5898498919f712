// Whatever opens a race has to be over by its green flag, and the director wants to be on the grid.

import { expect, test } from "vitest";
import { SESSION_FLAG_BITS as FLAG, SESSION_STATES, UNLIMITED_SECONDS } from "../../../contract/telemetry";
import { secondsToGreen } from "./green-flag";
import type { TimedSession } from "./session";

interface Start {
  state: keyof typeof SESSION_STATES;
  isStanding?: boolean;
  flags?: number;
  clock?: number;
  /** Where the first car is. */
  share?: number;
}

const { startReady, startSet, oneLapToGreen, greenHeld } = FLAG;

test.each<[string, Start, number | undefined]>([
  ["the clock on the grid counts down to it", { state: "warmup", isStanding: true, clock: 42 }, 42],
  ["a formation lap is still to come", { state: "warmup", clock: 42 }, 122],
  ["the clock rests for a moment", { state: "getincar", isStanding: true, clock: -1 }, undefined],
  ["the lights come on", { state: "warmup", isStanding: true, flags: startReady | oneLapToGreen }, 0],
  ["one more light", { state: "warmup", isStanding: true, flags: startSet | oneLapToGreen }, 0],
  [
    "the same lights before a formation lap",
    { state: "warmup", flags: startReady | oneLapToGreen, clock: 5 },
    85,
  ],
  ["the field drives off from behind the line", { state: "paradelaps", share: 0.98 }, undefined],
  ["a quarter of the formation lap is driven", { state: "paradelaps", share: 0.25 }, 75],
  ["the field comes to the line", { state: "paradelaps", share: 0.85, flags: greenHeld }, 0],
  ["the race runs", { state: "racing" }, undefined],
])("seconds to the green flag: %s", (_, start, seconds) => {
  const { state, isStanding = false, flags = 0, clock = UNLIMITED_SECONDS, share = 0.98 } = start;
  const session = {
    mode: "RACE",
    document: { WeekendInfo: { WeekendOptions: { StandingStart: Number(isStanding) } } },
    frame: { SessionState: SESSION_STATES[state], SessionFlags: flags, SessionTimeRemain: clock },
    order: [{ surface: 3, progress: { lapDistPct: share }, entrant: { classLapTime: 100 } }],
  } as unknown as TimedSession;
  expect(secondsToGreen(session)).toBe(seconds);
});
