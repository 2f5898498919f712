import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ClipParticipant, HighlightClip } from "../../../contract/highlights";
import type { ReplayView } from "../replay/replay";
import { readSessionText } from "../simulator/session-text";
import { createSimulatedWeekend, weekendMoment } from "../simulator/simulated-weekend";
import type { Simulator } from "../simulator/simulator";
import { type ClipPlayer, createClipPlayer } from "./clip-player";
import { createReplayDesk, type ReplayDesk } from "./desk";
import type { Reel } from "./reel";

const RACE = 2;
const session = readSessionText(weekendMoment(RACE, 1000).sessionText)!;
const car = (carIdx: number, role: ClipParticipant["role"], position: number) => ({
  ...{ carIdx, role, position },
  ...{ carNum: String(carIdx), name: "" },
});
const overtake = (id: string, sessionTime: number, mode: HighlightClip["mode"], cars = [4, 9]) =>
  ({
    ...{ id, mode, sessionTime, type: "OVERTAKE", sessionNum: RACE, startOffset: -2, duration: 4 },
    participants: [car(cars[0]!, "subject", 5), car(cars[1]!, "other", 6), car(12, "involved", 7)],
  }) as HighlightClip;
const CLIPS = [
  overtake("first", 600, "extended"),
  overtake("scene", 600, "dynamic"),
  overtake("joined", 604.2, "dynamic"),
  overtake("others", 604.2, "dynamic", [4, 12]),
  overtake("now", 999, "extended"),
];

let simulator: Simulator;
let desk: ReplayDesk;
let player: ClipPlayer;
let shown: ReplayView | undefined;
let reel: Reel & { isOn: boolean };
const stingers = {
  cover: vi.fn(async () => 7),
  uncover: vi.fn(async () => true),
  drop: vi.fn(),
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  simulator = createSimulatedWeekend({ at: "race+1000", clock: () => Date.now() });
  desk = createReplayDesk({ simulator, session: () => session });
  const idle = { begin() {}, goOn() {}, pause() {} };
  reel = { isOn: false, ...idle, end: () => Object.assign(reel, { isOn: false }) };
  const clips = {
    clip: (id: string) => CLIPS.find((clip) => clip.id === id),
    whyUnplayable: () => undefined,
  };
  player = createClipPlayer({ desk, stingers, reel, clips, session: () => session });
  simulator.start({
    onConnection() {},
    onFrame({ telemetry }) {
      desk.follow(telemetry);
      shown = player.view(telemetry);
    },
  });
});
afterEach(() => {
  simulator.stop();
  vi.useRealTimers();
});

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const moment = () => shown && [Math.round(shown.sessionTime * 10) / 10, shown.clock.speed];

/** As the panel does it: the replay stands at the clip's beginning before its graphics do. */
async function open(clipId: string, { at = 598, isHeld = true, seconds = 4 } = {}) {
  expect(player.prepare(clipId)).toEqual({ ok: true });
  const taken = desk.take("player");
  if (!taken.ok) throw new Error(taken.code);
  const done = Promise.all([
    taken.controls.setSpeed(isHeld ? 0 : 1).done,
    taken.controls.seek({ sessionNum: RACE, sessionTimeMs: at * 1000 }).done,
  ]);
  await pass(1);
  await done;
  const sessionTime = isHeld ? at : at + 0.8;
  return player.start({ clipId, sessionNum: RACE, sessionTime, seconds, speed: 1, isHeld });
}

test("a clip waits on its first frame, runs when its lap card leaves, and freezes at its end", async () => {
  expect(await player.announceLap(8)).toEqual({ ok: true, id: 7 });
  expect(await open("first")).toEqual({ ok: true, endTime: 602 });
  await pass(1);
  expect(moment()).toEqual([598, 0]);
  expect(shown?.clip).toMatchObject({ startTime: 598, cars: [4, 9] });

  const running = player.finishLapCard(7, false);
  await pass(0.6);
  expect(desk.state()).toMatchObject({ speed: 0 });
  await pass(1.4);
  expect(await running).toEqual({ ok: true });
  expect(moment()).toEqual([expect.closeTo(599.3, 0), 1]);
  await pass(3.2);
  // To the panel, a replay that stands still has failed.
  expect(desk.state()).toMatchObject({ speed: 1, playing: true });
  expect(moment()).toEqual([expect.closeTo(602, 0), 0]);
  expect(player.stop(true)).toEqual({ ok: true });
  await pass(1);
  expect(moment()).toEqual([expect.closeTo(602, 0), 0]);

  player.stop(false);
  await pass(0.1);
  expect([shown, desk.owner]).toEqual([undefined, undefined]);
  // Back five seconds, after the end.
  player.pause();
  await pass(0.1);
  expect(moment()).toEqual([expect.closeTo(602, 0), 0]);
  player.seek({ sessionNum: RACE, sessionTime: 599, seconds: 3 });
  await pass(0.1);
  expect(moment()).toEqual([599, 0]);
});

test("the graphics change beneath the card that leads back to the live picture", async () => {
  await open("first");
  const live = player.returnToLive();
  await pass(1);
  expect(await live).toEqual({ ok: true });
  expect(desk.state()).toMatchObject({ playing: false });
  expect(moment()).toEqual([598, 0]);
  expect(stingers.cover).toHaveBeenCalledWith({ kind: "live" });
  expect(stingers.uncover).not.toHaveBeenCalled();
  player.stop(false);
  expect(stingers.uncover).toHaveBeenCalledWith(7);
});

test("live graphics don't stand over the picture that is on its way to the first clip", async () => {
  player.prepare("first");
  await pass(1);
  expect(shown).toBeUndefined();
  simulator.send({ kind: "replayToSessionTime", sessionNum: RACE, sessionTimeMs: 598_000 });
  await pass(1);
  expect(shown).toMatchObject({ sessionNum: -1 });
  player.stop(false);
  await pass(0.1);
  expect(shown).toBeUndefined();
});

test("a paused clip gives way when somebody goes back to the live picture by hand", async () => {
  await open("first");
  simulator.send({ kind: "replayToEnd" });
  await pass(1);
  expect([shown, player.isOpen, desk.owner]).toEqual([undefined, false, undefined]);
});

test("a clip ends before it reaches the live moment", async () => {
  const answer = await open("now", { at: 997, seconds: 8 });
  expect(answer).toEqual({ ok: true, endTime: expect.closeTo(1000, 0) });
});

test.each([
  ["joined", "scene", { window: [602.7, 605.7], continuesFrom: true, continuesInto: false }],
  ["others", "scene", { window: [602.7, 605.7], continuesFrom: false, continuesInto: false }],
])("name tags stay up from one scene into the next of the same cars: %s", async (clipId, previous, card) => {
  await open(previous);
  player.start({
    clipId,
    previous,
    sessionNum: RACE,
    sessionTime: 602.2,
    seconds: 4,
    speed: 1,
    isHeld: true,
  });
  await pass(0.1);
  expect(shown?.clip).toMatchObject(card);
});

test.each<[string, seconds: number, (each: number) => void]>([
  ["the panel no longer asks where the replay stands", 6.5, () => {}],
  ["a reel's panel has fallen silent", 9.5, () => player.notePoll()],
])("nobody is at the controls: %s", async (_, seconds, whileWaiting) => {
  reel.isOn = true;
  player.noteReelPoll();
  await open("first", { isHeld: false, seconds: 30 });
  for (let second = 0; second < seconds - 2.5; second++) {
    await pass(1);
    whileWaiting(second);
  }
  expect(player.isOpen).toBe(true);
  await pass(2.5);
  expect([player.isOpen, reel.isOn, desk.owner]).toEqual([false, false, undefined]);
  expect(desk.state()).toMatchObject({ playing: false });
});

test("an unknown clip moves nothing, and a scan keeps the replay", () => {
  expect(player.prepare("gone")).toEqual({ ok: false, code: "highlights.unknownClip" });
  desk.take("scan");
  expect(player.prepare("first")).toMatchObject({ ok: false, code: "replay.inUse" });
  expect(player.pause()).toMatchObject({ ok: false, code: "replay.inUse" });
  expect(player.isOpen).toBe(false);
});
