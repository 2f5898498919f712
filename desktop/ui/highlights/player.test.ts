import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { HighlightClip } from "../../../contract/highlights";
import { clipsOnLaps, createHostStandIn, testClock, until } from "./host-standin";
import { createHighlightPlayer, learnedLead, type PlayerParts } from "./player";
import { createPlayerState, takeClips } from "./player-state";
import { createHighlightSync } from "./replay-sync";
import { createTransport } from "./transport";

beforeEach(() => {
  vi.useFakeTimers();
  // It logs what fails, and how long each cut took.
  for (const level of ["error", "warn", "info"] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function playerOf(clips: HighlightClip[], { hasCards = true } = {}) {
  const { host, ...standIn } = createHostStandIn();
  const state = createPlayerState();
  takeClips(state, clips);
  const nothing = () => {};
  const parts: PlayerParts = {
    state,
    host,
    replay: createHighlightSync(host, testClock),
    clock: testClock,
    speed: () => 1,
    announcesLaps: () => hasCards,
    view: {
      ...{ showPhase: nothing, showBusy: nothing, showClip: nothing },
      ...{ showTimeline: nothing, showProgress: nothing },
    },
  };
  const player = createHighlightPlayer(parts);
  const buttons = createTransport(player, parts);
  /** Answers once the player is in this phase. */
  const press = async (action: () => unknown, phase = "playing") => {
    player.run(action);
    await until(() => state.phase === phase && !player.isBusy);
  };
  const told = (...words: string[]) => standIn.calls.filter((call) => words.includes(call.split(" ")[0]!));
  return { ...standIn, state, player, buttons, press, told };
}

const [LAP_3, LAP_4] = [3, 4];

test.each<[string, Parameters<typeof playerOf>, string[]]>([
  [
    "one card for each lap",
    [clipsOnLaps([LAP_3, LAP_3, LAP_4])],
    ["LAP 3", "start clip1 held", "start clip2 held", "resume", "LAP 4", "start clip3 held", "live"],
  ],
  [
    "no cards when they are switched off",
    [clipsOnLaps([LAP_3, LAP_4]), { hasCards: false }],
    ["start clip1 held", "resume", "start clip2 held", "resume", "live"],
  ],
  [
    "short scenes follow each other while the replay runs",
    [clipsOnLaps([LAP_3, LAP_4], { mode: "miniclip" })],
    [
      ...["reel start", "start clip1 held", "resume", "reel resume"],
      ...["start clip2 running", "reel resume", "reel pause", "live", "reel stop"],
    ],
  ],
])("plays a reel to its end and returns to live: %s", async (_, reel, expected) => {
  const { press, buttons, state, told } = playerOf(...reel);
  await press(buttons.playOrPause);
  await until(() => state.phase === "ended");
  expect(told("LAP", "start", "resume", "reel", "live")).toEqual(expected);
  expect(state.stateText).toEqual({ key: "highlights.player.endedLive" });
});

test("a replay that hangs is started once more, and given up the second time", async () => {
  const { press, buttons, state, replay, calls, settle } = playerOf(clipsOnLaps([LAP_3]));
  await press(buttons.playOrPause);
  replay.isFrozen = true;
  calls.length = 0;
  await until(() => calls.includes("speed 1"), 4000);
  settle({ isFrozen: false });
  await vi.advanceTimersByTimeAsync(1000);
  expect(state.phase).toBe("playing");
  replay.isFrozen = true;
  await until(() => state.phase === "error", 5000);
  expect(state.stateText).toEqual({ key: "highlights.replayStalled" });
  expect(calls).toEqual(["speed 1", "pause", "stop"]);
});

test("a clip that the host refuses moves nothing, and the host says why", async () => {
  const { press, buttons, state, refusals, calls } = playerOf(clipsOnLaps([LAP_3]));
  refusals.add("validate");
  await press(buttons.playOrPause, "error");
  expect(state.stateText).toEqual({ message: { ok: false, code: "refused.validate" } });
  expect(calls).toEqual(["validate clip1"]);
});

test.each<[failing: string, text: object]>([
  ["seek", { message: { ok: false, code: "refused.seek" } }],
  ["camera", { message: { ok: false, code: "refused.camera" } }],
  ["start", { message: { ok: false, code: "refused.start" } }],
])(
  "a clip that can't be prepared takes its card away and leaves nothing on air: %s",
  async (failing, text) => {
    const { press, buttons, state, refusals, told } = playerOf(clipsOnLaps([LAP_3]));
    refusals.add(failing);
    await press(buttons.playOrPause, "error");
    expect(state.stateText).toEqual(text);
    expect(told("LAP", "uncover", "away", "stop")).toEqual(["LAP 3", "stop", "away", "stop"]);
  },
);

test("a fast cut whose camera fails is made again with care", async () => {
  const { press, buttons, state, refusals, told } = playerOf(
    clipsOnLaps([LAP_3, LAP_4], { mode: "dynamic" }),
  );
  await press(buttons.playOrPause);
  refusals.add("camera");
  await until(() => state.currentClipId === "clip2" && state.phase === "playing");
  expect(told("start")).toEqual(["start clip1 held", "start clip2 running", "start clip2 held"]);
});

test("the camera changes once when its cut is due", async () => {
  const cameraCuts = [{ at: 4, cameraGroup: "TV2", cameraGroupNum: 5 }];
  const { press, buttons, state, told } = playerOf(clipsOnLaps([LAP_3], { cameraCuts }));
  await press(buttons.playOrPause);
  await until(() => told("camera").length === 2);
  expect(state.clipElapsed).toBeGreaterThanOrEqual(4);
  expect(state.clipElapsed).toBeLessThan(4.3);
  await until(() => state.phase === "ended");
  expect(told("camera")).toEqual(["camera 4", "camera 5"]);
});

test("a jump in the pause waits, and its lap is announced when it goes on", async () => {
  const { press, buttons, state, told } = playerOf(clipsOnLaps([LAP_3, LAP_4]));
  await press(buttons.playOrPause);
  await press(buttons.playOrPause, "paused");
  await press(() => buttons.jump(1), "paused");
  expect(state.currentClipId).toBe("clip2");
  expect(told("LAP")).toEqual(["LAP 3"]);
  await press(buttons.playOrPause);
  expect(told("LAP")).toEqual(["LAP 3", "LAP 4"]);
  expect(state.autoPlay).toBe(true);
});

test("a pause that the replay ignores ends in words, with nothing left on air", async () => {
  const { press, buttons, state, refusals, calls } = playerOf(clipsOnLaps([LAP_3]));
  await press(buttons.playOrPause);
  calls.length = 0;
  refusals.add("pause");
  await press(buttons.playOrPause, "error");
  expect(state.stateText).toEqual({ message: { ok: false, code: "refused.pause" } });
  expect(calls).toEqual(["pause", "hold", "pause", "stop"]);
});

type Buttons = ReturnType<typeof createTransport>;
test.each<[string, (buttons: Buttons) => unknown, clip: string, second: number, goesOn: boolean]>([
  ["back 5 s near the start", (buttons) => buttons.seekBy(-5), "clip1", 0, true],
  ["forward 5 s", (buttons) => buttons.seekBy(5), "clip1", 7, true],
  ["forward over the end", (buttons) => buttons.seekBy(9), "clip2", 0, true],
  ["the middle of the timeline", (buttons) => buttons.seekTo(0.5), "clip2", 5, true],
  ["its very end", (buttons) => buttons.seekTo(1), "clip3", 9.95, false],
  ["before the first clip", (buttons) => buttons.jump(-1), "clip1", 0, true],
  ["back to start", (buttons) => buttons.restart(), "clip1", 0, true],
])("moves within a reel that plays: %s", async (_, move, clip, second, goesOn) => {
  const { press, buttons, state } = playerOf(clipsOnLaps([LAP_3, LAP_3, LAP_3]));
  await press(buttons.playOrPause);
  await until(() => state.clipElapsed >= 2);
  await press(() => move(buttons));
  expect(state.currentClipId).toBe(clip);
  expect(state.clipElapsed).toBeCloseTo(second, 0);
  expect(state.autoPlay).toBe(goesOn);
});

test("a clip left out of the reel plays alone, and the next play is the reel's again", async () => {
  const clips = clipsOnLaps([LAP_3, LAP_3, LAP_3]);
  clips[1]!.included = false;
  const { press, buttons, state, told } = playerOf(clips);
  await press(() => buttons.playSingle(clips[1]!));
  await until(() => state.phase === "ended");
  expect(told("start")).toEqual(["start clip2 held"]);
  await press(buttons.playOrPause);
  expect(state.sequence.map(({ id }) => id)).toEqual(["clip1", "clip3"]);
});

test("after a stop, play begins with the same clip, and back 5 s opens it to wait", async () => {
  const { press, player, buttons, state } = playerOf(clipsOnLaps([LAP_3, LAP_3]));
  await press(() => buttons.playSingle(state.playback[1]!));
  await until(() => state.clipElapsed > 6);
  await press(player.stop, "idle");
  await press(() => buttons.seekBy(-5), "paused");
  expect(state.currentClipId).toBe("clip2");
  expect(state.clipElapsed).toBeCloseTo(1, 0);
  await press(player.stop, "idle");
  await press(buttons.playOrPause);
  expect(state.currentClipId).toBe("clip2");
});

test("with nothing on air, stopping leaves the live picture alone", async () => {
  const { press, player, calls } = playerOf(clipsOnLaps([LAP_3]));
  await press(player.stop, "idle");
  expect(calls).toEqual(["stop"]);
});

test.each([
  [300, 800, 450],
  [300, 4000, 1000],
  [300, 0, 210],
])("a fast cut with a lead of %d ms that took %d ms: the next has %d ms", (lead, took, next) => {
  expect(learnedLead(lead, took)).toBe(next);
});
