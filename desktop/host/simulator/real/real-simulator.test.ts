/*
 * Runs the real simulator's reader against memory that the tests write themselves, on a fake
 * clock. play writes a moment and then lets time pass, so that the reader's interval looks at it;
 * what it reports gathers in the arrays, which are renewed before each test. Setting memory to
 * undefined means that no simulator is there.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  createSimulatorMemory,
  type SimulatorMemory,
} from "../../../../workshop/test-simulator/simulator-memory";
import { createTiming } from "../../timing/timing";
import { readSessionText } from "../session-text";
import { weekendMoment } from "../simulated-weekend";
import type { Simulator, SimulatorFrame } from "../simulator";
import { createRealSimulator } from "./real-simulator";

let simulator: Simulator;
let memory: SimulatorMemory | undefined;
let frames: SimulatorFrame[];
let connections: boolean[];
let unreadable: boolean[];
let log: string[];
/**
 * Called after the bytes are taken but before the reader gets them, which lets a test write in
 * between.
 */
let onCopy: (offset: number) => void;

beforeEach(() => {
  vi.useFakeTimers();
  memory = undefined;
  frames = [];
  connections = [];
  unreadable = [];
  log = [];
  onCopy = () => {};
  const openMemory = () =>
    memory && {
      copy(offset: number, length: number) {
        // Buffer.from copies the bytes, so later writes don't change what the reader already
        // holds.
        const bytes = Buffer.from(memory!.bytes.subarray(offset, offset + length));
        onCopy(offset);
        return bytes;
      },
      close() {},
    };
  simulator = createRealSimulator({
    link: { openMemory, post() {} },
    log: (line) => log.push(line),
  });
  simulator.start({
    onFrame: (frame) => frames.push(frame),
    onConnection: (connected) => connections.push(connected),
    onUnreadable: (isSo) => unreadable.push(isSo),
  });
});

afterEach(() => {
  // The interval belongs to the fake clock and has to be cleared before the real one returns.
  simulator.stop();
  vi.useRealTimers();
});

/** A document at the first moment and at every whole minute, as cars cross the line. */
function play(from: number, seconds: number): void {
  // Steps of 1/16 s are exact in binary, so the comparisons with the start and the whole minute
  // hold.
  for (let time = from; time < from + seconds; time += 0.0625) {
    const { telemetry, sessionText } = weekendMoment(2, time);
    memory!.write(time === from || time % 60 === 0 ? { telemetry, sessionText } : { telemetry });
    vi.advanceTimersByTime(62);
  }
}

// The simulator's shares and lap times are half as exact as ours.
const inShort = (value: unknown) =>
  JSON.parse(JSON.stringify(value, (_, part) => (typeof part === "number" ? Math.fround(part) : part)));

test("a frame arrives as the simulator laid it out, its drivers with all their accents", () => {
  memory = createSimulatorMemory();
  play(1500, 1);
  // The last of the sixteen moments: 1500 + 15 × 0.0625.
  const { telemetry, sessionText } = weekendMoment(2, 1500.9375);
  expect(connections).toEqual([true]);
  // Fewer than sixteen may arrive, as the first look only notes the tick, and news needs a tick to
  // compare with.
  expect(frames.length).toBeGreaterThan(12);
  expect(inShort(frames.at(-1)!.telemetry)).toEqual(inShort(telemetry));
  expect(readSessionText(frames[0]!.sessionText!)).toEqual(readSessionText(sessionText));
  expect(frames.filter((frame) => frame.sessionText !== undefined)).toHaveLength(1);
});

test("the running order stands without the values that this simulator does not have", () => {
  memory = createSimulatorMemory(undefined, ["CarIdxSteer", "CarIdxTireCompound"]);
  play(1500, 3);
  const [ours, theirs] = [createTiming(), createTiming()];
  const document = readSessionText(frames[0]!.sessionText!)!;
  for (const { telemetry } of frames) {
    theirs.step(telemetry, document);
    ours.step(weekendMoment(2, telemetry.SessionTime).telemetry, document);
  }
  const order = (timing: typeof ours) => timing.positions().positions.map(({ carIdx }) => carIdx);
  // Without this, two empty orders would count as equal.
  expect(order(theirs)).toHaveLength(30);
  expect(order(theirs)).toEqual(order(ours));
});

test("the simulator comes and goes as it likes", () => {
  vi.advanceTimersByTime(5_000);
  expect([simulator.connected, connections]).toEqual([false, []]);
  memory = createSimulatorMemory();
  play(100, 1);
  memory.end();
  // Far shorter than the silence that GONE_AFTER_LOOKS allows, so the header has to tell that the
  // simulator ended.
  vi.advanceTimersByTime(100);
  expect([simulator.connected, connections]).toEqual([false, [true, false]]);

  memory = createSimulatorMemory();
  frames = [];
  play(200, 1);
  expect(connections).toEqual([true, false, true]);
  // Leaving forgets the document's edition, so the new memory's text is read even if its number is
  // the same.
  expect(frames[0]!.sessionText).toBeDefined();
  expect(frames[0]!.telemetry.SessionTime).toBeGreaterThanOrEqual(200);
});

test("a simulator that crashed is gone after a while, although its memory still says that it runs", () => {
  memory = createSimulatorMemory();
  play(100, 1);
  // Still below the 30 s of looks without a new tick, as when a simulator loads.
  vi.advanceTimersByTime(20_000);
  expect(connections).toEqual([true]);
  vi.advanceTimersByTime(60_000);
  // The memory is opened again on the next look, but its tick is the one already known, so no
  // second connection is reported.
  expect(connections).toEqual([true, false]);
  play(105, 1);
  expect(connections).toEqual([true, false, true]);
});

test("a record that is written over while it is copied is left out", () => {
  memory = createSimulatorMemory();
  play(100, 1);
  const count = frames.length;
  const { telemetry } = weekendMoment(2, 101);
  // A new tick, so that this record would give a frame if it stayed whole.
  memory.write({ telemetry });
  // Three more turns, and the record that is being read is another one.
  onCopy = (offset) => {
    // The header at 0 is left alone. The writes raise the ticks after the copy, so the second look
    // at the header no longer finds the record's tick.
    if (offset > 512 * 1024) for (let turn = 0; turn < 3; turn++) memory!.write({ telemetry });
  };
  vi.advanceTimersByTime(62);
  expect(frames).toHaveLength(count);
  onCopy = () => {};
  play(101, 1);
  expect(frames.length).toBeGreaterThan(count + 12);
});

test("memory of another version is not read, and the operator hears so while that simulator runs", () => {
  memory = createSimulatorMemory();
  memory.write(weekendMoment(2, 100));
  // The version is the header's first number, and 3 is not the known one.
  memory.bytes.writeInt32LE(3, 0);
  vi.advanceTimersByTime(1_000);
  expect(frames).toEqual([]);
  // Many looks in that second, but one line: only a change of version is told.
  expect(log).toEqual([expect.stringContaining("version 3")]);
  expect(unreadable).toEqual([true]);
  // With no header the version counts as the known one again, which takes the warning back.
  memory = undefined;
  vi.advanceTimersByTime(1_000);
  expect(unreadable).toEqual([true, false]);
});
