import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Telemetry } from "../../../contract/telemetry";
import type { Feed } from "../feed/feed";
import type { Schedule } from "../regions/schedule";
import type { Replay } from "./replay";
import { createReplayFeed } from "./replay-feed";

beforeEach(() => void vi.useFakeTimers({ toFake: ["performance"] }));
afterEach(() => void vi.useRealTimers());

const REPLAYED = {
  IsReplayPlaying: true,
  ReplaySessionNum: 2,
  ReplaySessionTime: 900,
  ReplayFrameNumEnd: 600,
} as Telemetry;

/** A replay whose moment comes from the disk when the test says so. */
function openReplay() {
  let isThere = false;
  const pictures: string[] = [];
  const replay = { isThere: () => isThere, step: () => [] } as Partial<Replay> as Replay;
  const schedule = {
    following: () => ["left"],
    setPicture: (picture: string) => pictures.push(picture),
  } as Partial<Schedule> as Schedule;
  const { follow } = createReplayFeed({
    replay,
    schedule,
    feed: { refresh() {}, send() {} } as Partial<Feed> as Feed,
    classOf: () => undefined,
    isSavedReplay: () => false,
    clipOf: () => undefined,
  });
  return { pictures, showReplay: () => follow(REPLAYED), bring: () => void (isThere = true) };
}

test("graphics stay until the disk has brought the moment of a replay that begins", () => {
  const { pictures, showReplay, bring } = openReplay();
  showReplay();
  vi.advanceTimersByTime(16);
  showReplay();
  expect(pictures).toEqual([]);
  bring();
  showReplay();
  expect(pictures).toEqual(["replay"]);
});

test("no graphics of the live race stay over a replay that a slow disk doesn't bring", () => {
  const { pictures, showReplay } = openReplay();
  showReplay();
  vi.advanceTimersByTime(1000);
  showReplay();
  expect(pictures).toEqual(["replay"]);
});
