import { expect, test } from "vitest";
import type { Target } from "../../../contract/regions";
import { createPresentations, type Presentations } from "./presentations";

/** A name tag that enters at 10 s, stands until 16 s and is hidden otherwise, reported 16 times a second. */
function tagAt(time: number): object {
  const elapsedMs = Math.round((time - 10) * 1000);
  return time >= 10 && time < 16 ? { phase: "showing", carIdx: 4, elapsedMs } : { phase: "hidden" };
}

function report(
  presentations: Presentations,
  from: number,
  to: number,
  state: (time: number) => unknown = tagAt,
) {
  for (let tick = from * 16; tick < to * 16; tick++) {
    presentations.keep({
      overlay: "nametag",
      sessionNum: 0,
      sessionTime: tick / 16,
      state: state(tick / 16),
    });
  }
  return presentations;
}

test("a replayed card runs as smoothly as it did live, in any order", () => {
  const presentations = report(createPresentations(), 0, 100);
  for (const time of [99, 15.9, 5, 13, 12.95, 10.3, 60]) {
    const state = presentations.at("nametag", 0, time) as { elapsedMs?: number };
    expect(state).toMatchObject({ phase: time >= 10 && time < 16 ? "showing" : "hidden" });
    if (state.elapsedMs !== undefined) expect(state.elapsedMs).toBeCloseTo((time - 10) * 1000, -1);
  }
});

test.each<[string, string, number, number, unknown]>([
  ["before the first word", "nametag", 0, 19.9, undefined],
  ["just after the last word", "nametag", 0, 30.5, { phase: "hidden" }],
  ["a card that was switched off does not come back", "nametag", 0, 32, undefined],
  ["after a reload it goes on", "nametag", 0, 45, { phase: "hidden" }],
  ["another session", "nametag", 1, 25, undefined],
  ["another graphic", "tower", 0, 25, undefined],
])("%s", (_, overlay, sessionNum, time, state) => {
  const presentations = report(report(createPresentations(), 20, 30), 40, 50);
  expect(presentations.at(overlay, sessionNum, time)).toEqual(state);
});

test("the last word counts, however soon it follows another", () => {
  const presentations = createPresentations();
  for (const [sessionTime, active] of [
    [5, false],
    [10, true],
    [10.1, true],
    [10.15, false],
  ] as const) {
    presentations.keep({
      overlay: "racewinner",
      sessionNum: 0,
      sessionTime,
      state: { active, at: sessionTime },
    });
  }
  expect(presentations.at("racewinner", 0, 10.2)).toEqual({ active: false, at: 10.15 });
});

test("a move that begins right after another word begins at its own moment", () => {
  const presentations = createPresentations();
  const moving = (elapsed: number) => ({ rowMotion: [{ carIdx: 4, elapsed }] });
  for (const [sessionTime, state] of [
    [10, { rowMotion: [] }],
    [10.1, moving(20)],
    [10.28, moving(200)],
    [10.46, moving(380)],
  ] as const) {
    presentations.keep({ overlay: "tower", sessionNum: 0, sessionTime, state });
  }
  expect(presentations.at("tower", 0, 10.05)).toEqual({ rowMotion: [] });
  expect(presentations.at("tower", 0, 10.15)).toEqual(moving(expect.closeTo(70, 0)));
});

test("only what the graphic calls a time runs on", () => {
  const presentations = createPresentations();
  const state = { phaseElapsedMs: 100, entryElapsedMs: 0, officialRemainingMs: 150, lapsRemaining: 5 };
  presentations.keep({ overlay: "laptiming", sessionNum: 0, sessionTime: 10, state });
  expect(presentations.at("laptiming", 0, 10.5)).toEqual({
    phaseElapsedMs: 600,
    entryElapsedMs: 0,
    officialRemainingMs: 0,
    lapsRemaining: 5,
  });
});

test("a graphic that never stands still cannot fill the memory", () => {
  const cars = Array.from({ length: 40 }, (_, carIdx) => carIdx);
  const busy = (time: number) =>
    cars.map((carIdx) => ({ carIdx, lapStart: time - carIdx, seen: Math.sin(time + carIdx) }));
  const whole = report(createPresentations(), 0, 150, busy);
  const limited = report(createPresentations(whole.bytes / 3), 0, 150, busy);
  expect(limited.bytes).toBeLessThanOrEqual(whole.bytes / 3);
  expect(limited.at("nametag", 0, 10)).toBeUndefined();
  expect(limited.at("nametag", 0, 145)).toBeDefined();
  // Kept four times a second, not sixteen.
  expect(whole.bytes).toBeLessThan(150 * 4 * JSON.stringify(busy(1)).length * 0.5);
});

test("a session that starts again forgets what its first attempt showed", () => {
  const presentations = report(createPresentations(), 0, 60);
  presentations.forget(0);
  report(presentations, 0, 5);
  expect(presentations.at("nametag", 0, 12)).toBeUndefined();
});

test("a page in the stream counts where none over the game speaks", () => {
  const presentations = createPresentations();
  const show = (sessionTime: number, target: Target) =>
    presentations.keep({ overlay: "pitstop", sessionNum: 0, sessionTime, state: { target } }, target);
  for (const sessionTime of [10, 10.2]) show(sessionTime, "obs");
  show(10.4, "game");
  for (const sessionTime of [10.5, 12, 12.1]) show(sessionTime, "obs");
  expect([10.3, 10.6, 12.2].map((time) => presentations.at("pitstop", 0, time))).toEqual([
    { target: "obs" },
    { target: "game" },
    { target: "obs" },
  ]);
});
