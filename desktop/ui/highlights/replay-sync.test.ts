import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BridgeApi, ReplayState } from "../../../contract/bridge";
import { createHostStandIn, testClock } from "./host-standin";
import { clipProgress, createHighlightSync, type ReplayTarget } from "./replay-sync";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

async function settled<Value>(pending: Promise<Value>, withinMs = 5000): Promise<Value | Error> {
  const caught = pending.catch((error: Error) => error);
  await vi.advanceTimersByTimeAsync(withinMs);
  return Promise.race([caught, Promise.resolve(new Error("still waiting"))]);
}
const syncWith = (operations: Partial<Record<keyof BridgeApi, unknown>>) =>
  createHighlightSync({ ...createHostStandIn().host, ...operations } as BridgeApi, testClock);
const standing = (state: Partial<ReplayState>) => ({
  replayState: async () => ({ ok: true, sessionNum: 2, speed: 1, ...state }),
});

test("a wait ends at its deadline even when the host never answers", async () => {
  const sync = syncWith({ replayState: () => new Promise(() => {}) });
  expect(
    await settled(
      sync.waitForState(() => true, { timeoutMs: 100 }),
      250,
    ),
  ).toEqual({
    ...{ ok: false, timeout: true, state: null },
  });
});

test.each<[string, Partial<ReplayState>, frame: number | null, reached: boolean]>([
  ["0.3 s away", { sessionTime: 100.3 }, null, true],
  ["0.4 s away", { sessionTime: 100.4 }, null, false],
  ["6 frames away", { sessionTime: 0, frameNum: 1006 }, 1000, true],
  ["7 frames away", { sessionTime: 100, frameNum: 1007 }, 1000, false],
  ["another session", { sessionTime: 100, sessionNum: 1 }, null, false],
])("a seek has landed: %s", async (_, state, frame, reached) => {
  const result = await settled(syncWith(standing(state)).seek(2, 100_000, frame));
  expect(!(result instanceof Error)).toBe(reached);
});

test.each<[string, car: string, answer: object, reached: boolean]>([
  ["the car that was found must be on screen", "7", { carIdx: 12 }, false],
  ["whoever leads", " Leader", { carIdx: 12 }, true],
  ["no car known", "7", { carIdx: -1 }, true],
  ["another group than was asked for", "7", { carIdx: 3, groupNum: 5 }, false],
])("a camera is on air: %s", async (_, car, answer, reached) => {
  const replayCamera = async () => ({ ok: true, ...answer });
  const sync = syncWith({ ...standing({ camGroupNumber: 2, camCarIdx: 3 }), replayCamera });
  expect(!((await settled(sync.camera(car, 2, "TV1"))) instanceof Error)).toBe(reached);
});

const target: ReplayTarget = {
  ...{ sessionNum: 2, sessionTimeMS: 100_000, frameNum: null, carNum: "7" },
  ...{ cameraGroupNum: null, cameraGroupName: "" },
};

test("a fast cut runs on where it can, and else lands early", async () => {
  const replayGoto = vi.fn(async () => ({ ok: true }));
  const inPlace = syncWith({ ...standing({ sessionTime: 99.8 }), replayGoto });
  expect(await settled(inPlace.prepareFast(target))).toMatchObject({ timings: { seekMs: 0, skipped: true } });
  expect(replayGoto).not.toHaveBeenCalled();

  const { sessionTime, frameNum } = { sessionTime: 100.3, frameNum: 6060 };
  const late = syncWith({ ...standing({ sessionTime, frameNum }), replayGoto });
  const cut = await settled(late.prepareFast({ ...target, frameNum: 6000, leadMs: 300 }));
  expect(cut).toMatchObject({ timings: { skipped: false } });
  expect(replayGoto).toHaveBeenCalledWith(2, 99_700, 5982, { afterSeconds: 1.3, timeoutMs: 1500 });
});

test("a refusal carries the host's words", async () => {
  const refusal = { ok: false, code: "replay.notConnected" };
  const failed = await settled(syncWith({ replayGoto: async () => refusal }).seek(2, 1000, null));
  expect(failed).toMatchObject({
    message: "replay-seek-rejected: replay.notConnected",
    uiMessage: refusal,
  });
});

test.each<[string, Partial<ReplayState>, object]>([
  ["ended by the host", { sessionTime: 105 }, { valid: true, elapsed: 5, finished: true, paused: false }],
  ["not begun", { sessionTime: 99 }, { valid: true, elapsed: 0, finished: false }],
  ["paused", { sessionTime: 101, speed: 0 }, { elapsed: 1, paused: true }],
  ["another session", { sessionTime: 101, sessionNum: 1 }, { valid: false, elapsed: 0, paused: true }],
])("progress of a clip: %s", (_, state, progress) => {
  const read = { ok: true, sessionNum: 2, speed: 1, ...state } as { ok: true } & ReplayState;
  const clip = { sessionNum: 2, startTime: 100, duration: 8, endTime: 105 };
  expect(clipProgress(read, clip)).toMatchObject(progress);
});
