// A host with a simulator's replay behind it, for the player's tests: it takes its time, can refuse, and can hang.

import { vi } from "vitest";
import type { BridgeApi, ReplayState } from "../../../contract/bridge";
import type { HighlightClip } from "../../../contract/highlights";
import type { Clock } from "./clock";

/** Under the test's fake timers. */
export const testClock: Clock = {
  now: () => Date.now(),
  wait: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
  every(ms, tick) {
    const timer = setInterval(tick, ms);
    return () => clearInterval(timer);
  },
};

/** How long the simulator takes to do anything. */
const REACTION_MS = 120;

export function createHostStandIn() {
  /** What was asked, without the many questions for the replay's state. */
  const calls: string[] = [];
  /** The next calls of these operations are refused. */
  const refusals = new Set<string>();
  const replay = { sessionNum: 2, time: 3000, since: Date.now(), speed: 1, group: 0, isFrozen: false };
  let held = false;

  const timeNow = () =>
    replay.time + (replay.isFrozen ? 0 : ((Date.now() - replay.since) / 1000) * replay.speed);
  function settle(change: Partial<typeof replay>): void {
    setTimeout(() => Object.assign(replay, { time: timeNow(), since: Date.now() }, change), REACTION_MS);
  }
  const done = async (operation: string, ...details: unknown[]) => {
    calls.push([operation, ...details].join(" "));
    return refusals.delete(operation)
      ? { ok: false, code: `refused.${operation}` }
      : { ok: true, id: calls.length, active: details[0] !== "stop", carIdx: -1 };
  };

  const operations: Partial<Record<keyof BridgeApi, (...given: never[]) => Promise<unknown>>> = {
    replayState: async () => ({
      ok: true,
      ...({ sessionNum: replay.sessionNum, sessionTime: timeNow(), speed: replay.speed } as ReplayState),
      ...{ playing: true, frameNum: 0, camGroupNumber: replay.group, camCarIdx: 0 },
    }),
    replayGoto: (sessionNum: number, ms: number) => {
      if (!refusals.has("seek")) settle({ sessionNum, time: ms / 1000 });
      return done("seek", ms / 1000);
    },
    replayCamera: (_car: string, group: number) => {
      if (!refusals.has("camera")) settle({ group });
      return done("camera", group);
    },
    replaySpeed: (speed: number) => {
      settle({ speed });
      return done("speed", speed);
    },
    replayPause: () => {
      if (!refusals.has("pause")) settle({ speed: 0 });
      return done("pause");
    },
    highlightsValidatePlayback: (id: string) => done("validate", id),
    hlPlaybackStart: (...[, , , , isHeld, id]: unknown[]) => {
      held = isHeld === true;
      return done("start", id, held ? "held" : "running");
    },
    hlPlaybackStop: () => done("stop"),
    hlPlaybackPause: () => done("hold"),
    hlPlaybackResume: () => done("resume"),
    hlPlaybackSeek: () => done("move"),
    hlPlaybackSpeed: (speed: number) => done("rate", speed),
    hlReturnLive: () => done("live"),
    hlTransitionBegin: (lap: number) => done("LAP", lap),
    hlTransitionFinish: (_id: number, isAborted = false) => {
      if (!isAborted) settle({ speed: 1 });
      return done(isAborted ? "away" : "uncover");
    },
    miniclipPresentation: (command: string) => done("reel", command),
    previewTowerConfig: async () => ({ ok: true }),
  };
  return { host: operations as unknown as BridgeApi, calls, refusals, replay, settle, timeNow };
}

/** Ten seconds around a moment in each of these laps, 100 seconds apart. */
export function clipsOnLaps(laps: readonly number[], more: Partial<HighlightClip> = {}): HighlightClip[] {
  return laps.map(
    (lap, place) =>
      ({
        id: `clip${place + 1}`,
        mode: "extended",
        type: "OVERTAKE",
        included: true,
        sessionNum: 2,
        sessionTime: 1005 + place * 100,
        startOffset: -5,
        duration: 10,
        frameNum: null,
        carNum: "7",
        cameraGroup: "TV1",
        cameraGroupNum: 4,
        cameraCuts: [],
        events: [{ lap }],
        participants: [],
        ...more,
      }) as unknown as HighlightClip,
  );
}

export async function until(isTrue: () => boolean, withinMs = 60_000): Promise<void> {
  for (let ms = 0; !isTrue(); ms += 10) {
    if (ms > withinMs) throw new Error(`Still not: ${isTrue}`);
    await vi.advanceTimersByTimeAsync(10);
  }
}
