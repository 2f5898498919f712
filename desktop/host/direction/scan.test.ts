import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { KeyMoments } from "../events/moments";
import { createLiveSession } from "../simulator/live-session";
import { createSimulatedWeekend, type SimulatedWeekendOptions } from "../simulator/simulated-weekend";
import type { Simulator } from "../simulator/simulator";
import { createReplayDesk, type ReplayDesk } from "./desk";
import { createScan, type Scan } from "./scan";

let simulator: Simulator;
let desk: ReplayDesk;
let scan: Scan;
let recorded: number[];
let found: { moments: KeyMoments; isComplete: boolean } | undefined;

function open(options: SimulatedWeekendOptions): void {
  recorded = [];
  found = undefined;
  simulator = createSimulatedWeekend({ cars: 6, clock: () => Date.now(), ...options });
  const session = createLiveSession();
  desk = createReplayDesk({ simulator, session: () => session.record });
  scan = createScan({
    desk,
    session: () => session.record,
    record: ({ SessionTime }) => recorded.push(SessionTime),
    onFound: (moments, isComplete) => {
      found = { moments, isComplete };
    },
    onChange: () => {},
  });
  simulator.start({
    onFrame(frame) {
      session.take(frame, desk.owner === "scan");
      desk.follow(frame.telemetry);
      scan.follow(frame.telemetry);
    },
    onConnection: () => {},
  });
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  simulator.stop();
  vi.useRealTimers();
});

test("a recorded race is read from its start until its first cars are home", async () => {
  open({ at: "recording" });
  expect(scan.begin(16)).toEqual({ ok: true });
  expect(scan.begin(16)).toEqual({ ok: false, code: "highlights.scanning" });
  expect(desk.take("player")).toMatchObject({ ok: false, code: "replay.inUse" });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(scan.status()).toMatchObject({ status: "scanning", scanPhase: "scanning" });
  await vi.advanceTimersByTimeAsync(200_000);
  expect([scan.isRunning, scan.status(), desk.owner]).toEqual([false, {}, undefined]);
  expect(found?.isComplete).toBe(true);
  const all = found?.moments.all ?? [];
  expect([all[0]?.type, all.at(-1)?.type]).toEqual(["START", "FINISH"]);
  expect(recorded[0]).toBeLessThan(20);
  expect(recorded.at(-1)! - all.at(-1)!.sessionTime).toBeCloseTo(10, -1);
  expect(desk.state()).toMatchObject({ speed: 0, sessionNum: 2 });
});

test.each<[string, SimulatedWeekendOptions, number, () => void, string]>([
  ["a tape without a race", { at: "practice+300", tellsOfReplay: true }, 5, () => {}, "scan.noRace"],
  ["a simulator that goes on telling of the live race", { at: "race+600" }, 10, () => {}, "scan.notReadable"],
  [
    "somebody stops the tape",
    { at: "recording" },
    15,
    () => simulator.send({ kind: "replaySpeed", speed: 0, slowMotion: false }),
    "scan.stalled",
  ],
])("a scan ends with a text for %s", async (_, options, seconds, disturb, code) => {
  open(options);
  scan.begin(16);
  await vi.advanceTimersByTimeAsync(3000);
  disturb();
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  expect(scan.status()).toEqual({ scanError: { code: `highlights.${code}` } });
  expect([found?.isComplete, desk.owner]).toEqual([false, undefined]);
});

test("a cancelled scan keeps what it has found, and brings the live picture back", async () => {
  open({ at: "race+900", tellsOfReplay: true });
  scan.begin(16);
  await vi.advanceTimersByTimeAsync(40_000);
  const ended = scan.cancel();
  await vi.advanceTimersByTimeAsync(1000);
  await ended;
  expect(found?.isComplete).toBe(false);
  expect(found?.moments.all.length).toBeGreaterThan(3);
  expect([scan.status(), desk.state()]).toMatchObject([{}, { playing: false, speed: 1 }]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(desk.state()).toMatchObject({ playing: false });
});
