import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Configuration } from "../../../contract/configuration";
import type { ReelPresentation } from "../../../contract/feed";
import { readConfiguration } from "../configuration/shape";
import type { Audience, Sound } from "../feed/audience";
import type { Feed } from "../feed/feed";
import { createReelFeed, newRun, pauseRun, type ReelFeed, type ReelRun, runOn } from "./reel-feed";
import { newTapeWork } from "./tape-work";

let config: Configuration;
let reel: ReelFeed;
let heard: (sounds?: readonly Sound[]) => ReelPresentation;

beforeEach(() => {
  vi.useFakeTimers();
  config = readConfiguration({});
  config.highlights.dynamic = { audioEnabled: true, graphics: true, audioPath: "media/a.mp3", volume: 70 };
  const feed = {
    refresh() {},
    keep: (_: string, compose: (audience: Pick<Audience, "sounds">) => ReelPresentation) => {
      heard = (sounds = []) => compose({ sounds });
    },
  };
  reel = createReelFeed(feed as unknown as Feed, newTapeWork(), () => config);
});
afterEach(() => vi.useRealTimers());

test("the music counts what was played, from the first scene on, through every cut and pause", () => {
  let run: ReelRun = newRun(1, "dynamic");
  const show = (next: ReelRun) => reel.show((run = next));
  const goOn = () => show(runOn(run, performance.now()));
  show(run);
  vi.advanceTimersByTime(1500);
  expect(heard()).toMatchObject({ on: true, active: true, paused: true, elapsedMs: 0 });
  goOn();
  vi.advanceTimersByTime(4000);
  goOn();
  vi.advanceTimersByTime(3000);
  show(pauseRun(run, performance.now()));
  vi.advanceTimersByTime(9000);
  expect(heard()).toMatchObject({ id: 1, paused: true, elapsedMs: 7000 });
  goOn();
  vi.advanceTimersByTime(500);
  expect(heard()).toMatchObject({ id: 1, paused: false, elapsedMs: 7500 });
  reel.show(undefined);
  expect(heard()).toEqual({ on: false, selective: false });
});

test("graphics get ready while the first scene is still covered, if they are wanted at all", () => {
  reel.show(newRun(1, "dynamic"));
  expect(heard().selective).toBe(false);
  reel.show({ ...newRun(1, "dynamic"), hasScene: true });
  expect(heard()).toMatchObject({ selective: true, paused: true, elapsedMs: 0 });
  reel.show({ ...newRun(2, "miniclip"), hasScene: true });
  expect(heard().selective).toBe(false);
});

test("one page is heard with its music", () => {
  reel.show(newRun(1, "dynamic"));
  const volumes = [["reel"], ["cut"]].map((sounds) => heard(sounds as Sound[]).audio?.volume);
  expect(volumes).toEqual([70, 0]);
});
