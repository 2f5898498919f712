/*
 * Feeds invented telemetry to createPictureFrames, sixteen frames to the second, and compares each
 * frame that goes in with the one that comes out. The small builders atTapeEnd, inCar and back
 * describe what one viewer's simulator says at a moment, and the tables switch between them as
 * time passes. The cars that come out may be older than the frame just given, while camera and
 * tape must be of that frame, unless its replay is doubted. The order of calls matters, since each
 * take builds on those before it.
 */
import { expect, test } from "vitest";
import type { Telemetry } from "../../../contract/telemetry";
import { createPictureFrames } from "./picture-frames";

const RACE = 1;
const TAPE = 50_000;

/** Sixteen frames a second, from 900 s into the race. `pictureOf` says what somebody sees so many seconds later. */
function seenBy(seconds: number, pictureOf: (after: number) => Partial<Telemetry>) {
  // One instance serves the whole run, as lateness and waiting frames carry over from call to
  // call. What pictureOf returns is spread last, so a case may also replace the session and its
  // clock.
  const road = createPictureFrames();
  return Array.from({ length: seconds * 16 }, (_, i) => {
    const picture = { SessionNum: RACE, SessionTime: 900 + i / 16, ...pictureOf(i / 16) } as Telemetry;
    const told = road.take({ telemetry: picture })?.telemetry;
    // If nothing is handed on, the lateness is NaN, which fails both bounds of the first test.
    return { told, picture, lateS: picture.SessionTime - (told?.SessionTime ?? Number.NaN) };
  });
}

/**
 * The picture shows the race as it was lateS ago. For 21 s the tape's end is 1201 frames off,
 * which is 20 s at 60 frames a second, and that must still count as live.
 */
const atTapeEnd = (after: number, lateS = 1): Partial<Telemetry> => ({
  IsOnTrack: false,
  IsReplayPlaying: true,
  ReplaySessionNum: RACE,
  ReplaySessionTime: 900 + after - lateS,
  ReplayFrameNumEnd: lateS > 3 ? 1201 : 1,
  ReplayPlaySpeed: 1,
});
/**
 * The negative ReplaySessionNum means a search of the tape only for somebody outside his car. One
 * case below therefore reuses these values with IsOnTrack set to false.
 */
const inCar = () => ({
  IsOnTrack: true,
  IsReplayPlaying: false,
  ReplaySessionNum: -1,
  ReplaySessionTime: 0,
  ReplayFrameNumEnd: TAPE,
  ReplayPlaySpeed: 1,
});
/**
 * Keeps the tape's two measures in step: 300 s back gives 18001 frames to the end and a picture
 * 301 s behind the cars.
 */
const back = (after: number, byS: number) => ({
  ...atTapeEnd(after, byS + 1),
  ReplayFrameNumEnd: 1 + byS * 60,
});

// The number at the end of each row is the lateness expected once things have settled. Looking
// back at the race keeps the 1 s measured before, because a replay doesn't tell how late the live
// picture is.
test.each<[string, (after: number) => Partial<Telemetry>, number]>([
  ["a spectator, whose picture is a second late", (after) => atTapeEnd(after), 1],
  ["a spectator whose picture is much later", (after) => atTapeEnd(after, 21), 21],
  [
    "a picture whose clock is read a tick or two apart",
    (after) => atTapeEnd(after, 1 + (after % 0.4) / 10),
    1,
  ],
  ["a driver in his car", inCar, 0],
  ["a driver who has just got out of his car", (after) => (after < 15 ? inCar() : atTapeEnd(after)), 1],
  ["a driver who has just got into his car", (after) => (after < 15 ? atTapeEnd(after) : inCar()), 0],
  ["who looks back at the race", (after) => (after < 15 ? atTapeEnd(after) : back(after, 300)), 1],
  [
    "who is back from a replay",
    (after) => (after > 5 && after < 15 ? back(after, 300) : atTapeEnd(after)),
    1,
  ],
])("cars are those of the picture, and drive evenly: %s", (_, pictureOf, lateS) => {
  const seen = seenBy(30, pictureOf);
  // The very first frame leaves at once, as there is no older one to show.
  expect(seen[0]!.lateS).toBe(0);
  // In the slowest row the first frame is repeated for 21 s before the next is due, so only the
  // last 6 of the 30 s are measured.
  const settled = seen.slice(24 * 16);
  for (const [i, { told, lateS: isLateS, picture }] of settled.entries()) {
    expect(isLateS).toBeGreaterThan(lateS - 0.1);
    expect(isLateS).toBeLessThan(lateS + 0.1);
    // Exact equality works because sixteenths of a second have no rounding error in binary.
    if (i > 0) expect(told!.SessionTime - settled[i - 1]!.told!.SessionTime).toBe(1 / 16);
    // What the camera does is to be seen already.
    expect(told!.ReplaySessionTime).toBe(picture.ReplaySessionTime);
  }
  // Nobody drives backwards meanwhile.
  const times = seen.map(({ told }) => told!.SessionTime);
  // Equal neighbours pass, since a frame may be repeated while the picture waits.
  expect(times).toEqual(times.toSorted((one, other) => one - other));
});

// Each row stays within what the finder doubts. A single odd frame uses up 1/16 s of DOUBT_S, and
// after a change of session the replay look lasts just under 4 s of the 5 allowed.
test.each<[string, (after: number) => Partial<Telemetry>]>([
  ["a single frame", (after) => (after === 5 ? back(after, 600) : atTapeEnd(after))],
  [
    "the first seconds of a session",
    (after) => {
      // From 5 s on the next session runs, with its clock back at 0.
      const clock = after < 5 ? {} : { SessionNum: RACE + 1, SessionTime: after - 5 };
      return { ...(after > 5 && after < 9 ? back(after, 600) : atTapeEnd(after)), ...clock };
    },
  ],
  [
    "while it searches its tape",
    (after) => ({ ...atTapeEnd(after), ...(after > 5 && after < 5.5 && { ...inCar(), IsOnTrack: false }) }),
  ],
  ["a driver who stays in his car", (after) => ({ ...inCar(), IsReplayPlaying: after > 5 && after < 7 })],
])("nobody looks at a replay, though the simulator says so: %s", (_, pictureOf) => {
  // A driver gives true and a live spectator 1, so a second value in the set means that a replay
  // got through, such as 36001 for 600 s back.
  const tapes = seenBy(12, pictureOf).map(({ told }) => told!.IsOnTrack || told!.ReplayFrameNumEnd);
  expect(new Set(tapes).size).toBe(1);
});

// The last live frame leaves 0.15 s of doubt, and each replay frame takes 0.0625 off. The first
// two are still doubted at 0.0875 and 0.025, and the third, at index 2, is believed.
test("a replay is known as one after a fifth of a second, and at once if the host plays it", () => {
  const replayedAfter = (isPlayed: boolean) => {
    const road = createPictureFrames();
    for (let i = 0; i < 32; i++) road.take({ telemetry: liveAt(i / 16) });
    const frames = Array.from({ length: 16 }, (_, i) => ({ ...liveAt(2 + i / 16), ...back(2 + i / 16, 60) }));
    return frames.findIndex(
      (telemetry) => road.take({ telemetry }, isPlayed)!.telemetry.ReplayFrameNumEnd > 1,
    );
  };
  expect(replayedAfter(false)).toBeLessThanOrEqual(3);
  expect(replayedAfter(true)).toBe(0);
});

const liveAt = (after: number) =>
  ({ SessionNum: RACE, SessionTime: 900 + after, ...atTapeEnd(after) }) as Telemetry;

test("a document comes with the moment that it tells of, and none is lost on the way into the car", () => {
  const road = createPictureFrames();
  const told: [number, string][] = [];
  for (let i = 0; i < 48; i++) {
    const isInCar = i >= 40;
    const telemetry = { ...liveAt(i / 16), ...(isInCar && inCar()) };
    const sessionText = i % 8 === 0 ? `after ${i / 16} s` : undefined;
    const frame = road.take({ telemetry, ...(sessionText && { sessionText }) })!;
    if (frame.sessionText) told.push([frame.telemetry.SessionTime - 900, frame.sessionText]);
  }
  // At frame 39 the picture has reached 1.4375 s, so the documents of 1.5 and 2 s are still
  // waiting. Getting into the car at frame 40 jumps to 2.5 s, whose own document replaces both.
  // Each text comes once, although the first frame is repeated.
  expect(told).toEqual([
    [0, "after 0 s"],
    [0.5, "after 0.5 s"],
    [1, "after 1 s"],
    [2.5, "after 2.5 s"],
  ]);
});

test("of a simulator that is gone, what viewers had yet to see still counts", () => {
  const road = createPictureFrames();
  for (let i = 0; i < 32; i++)
    road.take({ telemetry: liveAt(i / 16), ...(i === 31 && { sessionText: "result" }) });
  // Viewers were a second behind, so the last frame and its document were still waiting when the
  // simulator went.
  expect(road.end()).toMatchObject({ telemetry: { SessionTime: 900 + 31 / 16 }, sessionText: "result" });
  expect(road.end()).toBeUndefined();
  // After the end nothing old is held, so the next frame leaves at once with its own time, 900 +
  // 900 s.
  expect(road.take({ telemetry: liveAt(900) })!.telemetry.SessionTime).toBe(1800);
});

test("a saved replay has no delay, and while it is searched nothing is told and no document lost", () => {
  const road = createPictureFrames();
  const taped = (SessionTime: number) =>
    ({ ...liveAt(0), SessionTime, ReplaySessionTime: SessionTime, ReplayFrameNumEnd: TAPE }) as Telemetry;
  const nowhere = { ...taped(0), SessionNum: -1, ReplaySessionNum: -1, IsReplayPlaying: false };
  expect(road.take({ telemetry: nowhere, sessionText: "document" })).toBeUndefined();
  // The document came with a frame that nobody got, so it is kept for the first readable one.
  expect(road.take({ telemetry: taped(900) })).toEqual({ telemetry: taped(900), sessionText: "document" });
  expect(road.take({ telemetry: nowhere })).toBeUndefined();
  // Jumping back from 900 to 300 s must not wait for a clock that now runs lower, and the document
  // isn't told twice.
  expect(road.take({ telemetry: taped(300) })).toEqual({ telemetry: taped(300) });
});
