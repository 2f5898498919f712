import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { HighlightSnapshot, ReplayedClip } from "../../../contract/feed";
import type { LivePositionsRecord } from "../../../contract/positions";
import type { Region } from "../../../contract/regions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";
import { SQUARE_CIRCUIT } from "../../../tests/support/square-circuit";
import { readSessionText } from "../simulator/session-text";
import { createSimulatedWeekend, weekendMoment } from "../simulator/simulated-weekend";
import type { Simulator } from "../simulator/simulator";
import { createTiming } from "../timing/timing";
import { createReplay, type Replay, type ReplayMessage, viewOfReplay } from "./replay";

let simulator: Simulator;
let replay: Replay;
let now: Telemetry;
let liveOrder: LivePositionsRecord;
let sent: ReplayMessage[];
const playback = new Map<Region, number | undefined>();

/** The host from minute 10 of the race on, with the simulator's own replay. */
beforeEach(() => {
  vi.useFakeTimers();
  simulator = createSimulatedWeekend({ at: "race+600", clock: () => Date.now() });
  replay = createReplay(async () => SQUARE_CIRCUIT);
  playback.clear();
  sent = [];
  const timing = createTiming();
  let session: SessionInfoRecord = {};
  simulator.start({
    onConnection() {},
    onFrame({ telemetry, sessionText }) {
      session = sessionText ? (readSessionText(sessionText) ?? session) : session;
      now = telemetry;
      timing.step(telemetry, session);
      liveOrder = timing.positions();
      replay.record(telemetry, timing, session);
      sent.push(...replay.step(viewOfReplay(telemetry), playback, Date.now()));
    },
  });
});
afterEach(() => {
  simulator.stop();
  vi.useRealTimers();
});

function seek(sessionTime: number) {
  simulator.send({ kind: "replayToSessionTime", sessionNum: 2, sessionTimeMs: sessionTime * 1000 });
  vi.advanceTimersByTime(700);
  sent = [];
}
const frames = () => sent.flatMap((message) => (message.kind === "HighlightSnapshot" ? [message.data] : []));
const orders = () => sent.flatMap((message) => (message.kind === "LivePositions" ? [message.data] : []));

test("a region that follows the replay sees the race as it was, in messages that concern nobody else", () => {
  vi.advanceTimersByTime(20_000);
  const then = { order: liveOrder.positions.map(({ carIdx }) => carIdx), time: now.SessionTime };
  vi.advanceTimersByTime(40_000);
  expect(sent).toEqual([]);

  playback.set("left", undefined);
  vi.advanceTimersByTime(62);
  expect(sent.map(({ kind }) => kind)).toEqual(["PlaybackSessionInfo", "HighlightSnapshot", "LivePositions"]);

  seek(then.time - 1);
  vi.advanceTimersByTime(2_000);
  expect(sent.every(({ region }) => region === "left")).toBe(true);
  const order = orders().find(({ meta }) => meta.sessionTime >= then.time);
  expect(order?.positions.map(({ carIdx }) => carIdx)).toEqual(then.order);
  const frame = frames().findIndex(({ SessionTime = 0 }) => SessionTime >= then.time);
  const { CamCarIdx, _camCarPosition = 0 } = frames()[frame]!;
  expect(then.order[_camCarPosition - 1]).toBe(CamCarIdx);
  expect(frames()[frame]).toMatchObject({
    _playbackClock: { paused: false, speed: 1 },
    _playbackTargets: { standings: true },
    CamCarIdx: now.CamCarIdx,
  });
  // Cars glide. The order, which is much longer, comes as often as live.
  expect(frames().length).toBeGreaterThanOrEqual(14);
  expect(orders().length).toBeGreaterThanOrEqual(8);
  expect(orders().length).toBeLessThanOrEqual(12);

  playback.clear();
  sent = [];
  vi.advanceTimersByTime(1_000);
  expect(sent).toEqual([]);
});

test("pause, slow motion and the way there", () => {
  playback.set("trackmap", undefined);
  vi.advanceTimersByTime(30_000);
  seek(610);
  simulator.send({ kind: "replaySpeed", speed: 1, slowMotion: true });
  vi.advanceTimersByTime(200);
  sent = [];
  vi.advanceTimersByTime(1_000);
  const times = frames().map(({ SessionTime = 0 }) => SessionTime);
  expect(frames()[0]?._playbackClock).toEqual({ paused: false, speed: 0.5 });
  expect((times.at(-1) ?? 0) - (times[0] ?? 0)).toBeCloseTo(0.45, 1);

  simulator.send({ kind: "replaySpeed", speed: 0, slowMotion: false });
  vi.advanceTimersByTime(200);
  expect(frames().at(-1)?._playbackClock).toEqual({ paused: true, speed: 0 });
  sent = [];
  vi.advanceTimersByTime(3_100);
  // Repeated now and then for pages that were too slow, not with every frame.
  expect(frames().length).toBeGreaterThanOrEqual(2);
  expect(frames().length).toBeLessThanOrEqual(4);
  // A page that opens during the pause gets drivers and moment at once.
  sent = [];
  replay.beginAfresh();
  vi.advanceTimersByTime(62);
  expect(sent.map(({ kind }) => kind)).toEqual(["PlaybackSessionInfo", "HighlightSnapshot", "LivePositions"]);
});

test("a fast replay sends moments so close that graphics can run on from one to the next", () => {
  playback.set("trackmap", undefined);
  vi.advanceTimersByTime(60_000);
  seek(610);
  simulator.send({ kind: "replaySpeed", speed: 8, slowMotion: false });
  vi.advanceTimersByTime(200);
  sent = [];
  vi.advanceTimersByTime(2_000);
  const times = frames().map(({ SessionTime = 0 }) => SessionTime);
  const steps = times.slice(1).map((time, i) => time - times[i]!);
  expect(steps.length).toBeGreaterThan(20);
  expect(Math.max(...steps)).toBeLessThan(0.55);
});

test("before the host started there is nothing to show, and nothing is made up", () => {
  playback.set("left", undefined);
  vi.advanceTimersByTime(5_000);
  expect(replay.isBlank).toBe(false);
  seek(300);
  vi.advanceTimersByTime(2_000);
  expect([sent.length, replay.isBlank]).toEqual([0, true]);
  seek(602);
  expect(replay.isBlank).toBe(false);
});

test("what came before a moment of a saved replay has the results of then, to the second", () => {
  vi.advanceTimersByTime(100_000);
  const document = readSessionText(weekendMoment(2, now.SessionTime).sessionText)!;
  const known = [...replay.until(now, document)].map(({ telemetry, session }) => {
    const race = session.SessionInfo!.Sessions![2]!.ResultsPositions ?? [];
    const isTrue = race.every(
      ({ CarIdx = -1, LapsComplete = 0 }) => telemetry.CarIdxLapCompleted[CarIdx]! >= LapsComplete,
    );
    return isTrue ? race.length : "too early";
  });
  expect(known.length).toBeGreaterThan(90);
  expect(known).not.toContain("too early");
  expect(known.at(-1)).toBeGreaterThan(20);
});

test("a region of one class replays that class alone", () => {
  const [first, second] = [...new Set(liveOrder.positions.map(({ carClassId }) => carClassId))];
  playback.set("left", first).set("trackmap", second);
  vi.advanceTimersByTime(5_000);
  seek(602);
  vi.advanceTimersByTime(500);
  const classesOf = (region: Region) =>
    sent.flatMap((message) =>
      message.region === region && message.kind === "LivePositions"
        ? message.data.positions.map(({ carClassId }) => carClassId)
        : [],
    );
  expect(new Set(classesOf("left"))).toEqual(new Set([first]));
  expect(new Set(classesOf("trackmap"))).toEqual(new Set([second]));
  expect(
    orders()[0]
      ?.positions.map(({ pos }) => pos)
      .slice(0, 3),
  ).toEqual([1, 2, 3]);
});

test("each graphic gets back what it showed: the tower with the order, the others with the frame", () => {
  const report = setInterval(() => {
    const { SessionNum: sessionNum, SessionTime: sessionTime } = now;
    const elapsedMs = Math.round((sessionTime - 600) * 1000);
    for (const overlay of ["tower", "nametag"]) {
      replay.keepPresentation({ overlay, sessionNum, sessionTime, state: { overlay, elapsedMs } });
    }
  }, 62);
  vi.advanceTimersByTime(10_000);
  expect(replay.presentationsNow()).toHaveProperty("nametag");
  clearInterval(report);
  playback.set("left", undefined).set("bottom", undefined);
  seek(603);
  vi.advanceTimersByTime(500);
  for (const message of sent) {
    const data = message.data as HighlightSnapshot | LivePositionsRecord;
    const isTower = message.region === "left";
    const carriesIt = isTower === (message.kind === "LivePositions");
    const states = Object.keys(data._presentation ?? {});
    expect([message.region, message.kind, states]).toEqual([
      message.region,
      message.kind,
      carriesIt ? [isTower ? "tower" : "nametag"] : [],
    ]);
  }
  // Nobody recorded the lap cards, so their page gets the cars' clocks to build them from.
  const [clocks] = frames().flatMap(({ _playbackSectorData }) => _playbackSectorData ?? []);
  expect(Object.values(clocks?.cars ?? {})).toContainEqual(
    expect.objectContaining({ s: expect.any(Number) }),
  );
});

test("the two drivers of a highlight clip have the places of each moment, not those that they end up with", () => {
  vi.advanceTimersByTime(2_000);
  playback.set("bottom", undefined);
  const cars = liveOrder.positions.slice(3, 5).map(({ carIdx }) => carIdx);
  const [message] = replay
    .step({ ...viewOfReplay(now), clip: { cars } }, playback, Date.now() + 1000)
    .slice(1);
  const { _highlightClip: clip } = message!.data as HighlightSnapshot;
  expect(clip).toEqual({ cars, positions: { [cars[0]!]: 4, [cars[1]!]: 5 } });
});

test("pages hear of the next highlight clip at once: a card stands over the picture until they have", () => {
  vi.advanceTimersByTime(2_000);
  playback.set("bottom", undefined);
  const nowMs = Date.now() + 1000;
  const [first, second] = [{ startTime: 600 }, { startTime: 700 }];
  const toldOf = (clip: ReplayedClip, ms: number) =>
    replay.step({ ...viewOfReplay(now), clip }, playback, nowMs + ms).length > 0;
  expect([toldOf(first, 0), toldOf(first, 10), toldOf(second, 20)]).toEqual([true, false, true]);
});

test("the corner of then is told only while the same car is on camera", () => {
  const lookAt = (carNumber: string) => {
    simulator.send({ kind: "camera", carNumber, group: 4 });
    vi.advanceTimersByTime(500);
  };
  lookAt("07");
  const from = now.SessionTime;
  for (let i = 0; i < 10; i++) {
    const moment = { sessionNum: 2, sessionTime: now.SessionTime };
    replay.keepPresentation({ overlay: "corner", ...moment, state: { phase: "stable", currentLabel: "4" } });
    vi.advanceTimersByTime(500);
  }
  playback.set("right", undefined);
  const cornerSeenFrom = (carNumber: string) => {
    lookAt(carNumber);
    seek(from + 1);
    vi.advanceTimersByTime(500);
    return frames().at(-1)!._presentation!["corner"];
  };
  expect(cornerSeenFrom("07")).toMatchObject({ currentLabel: "4" });
  expect(cornerSeenFrom("3")).toBeUndefined();
});

test("a corner that no page has noted is on air while the car on camera drives through one", async () => {
  await vi.advanceTimersByTimeAsync(20_000);
  playback.set("right", undefined);
  seek(600);
  const phases = new Set<string>();
  for (let halfSeconds = 0; halfSeconds < 80; halfSeconds++) {
    vi.advanceTimersByTime(500);
    phases.add((replay.shown.get("corner") as { phase: string }).phase);
  }
  expect([...phases].sort()).toEqual(["hidden", "stable"]);
});
