import { expect, test } from "vitest";
import { beginStinger, mayPictureChange, type StingerEvent, type StingerKind, stepStinger } from "./stinger";

const BEGAN_AT = 1_000_000;
const ready = (page: number, more: { id?: number; failed?: boolean } = {}): StingerEvent => ({
  kind: "pageReady",
  page,
  id: 1,
  failed: false,
  ...more,
});

const covers = (page: number): StingerEvent => ({ kind: "pageCovers", page, id: 1 });

/** When the card enters and leaves, and when the picture may change, in milliseconds from the request, with the clock at every 10 ms. */
function run(kind: StingerKind, pages: number[], events: Record<number, StingerEvent>) {
  let stinger = beginStinger(1, kind, pages, BEGAN_AT);
  const times: Record<string, number> = {};
  for (let ms = 0; ms <= 12_000; ms += 10) {
    stinger = stepStinger(stinger, events[ms] ?? { kind: "time" }, BEGAN_AT + ms);
    if (stinger.phase !== "prepare") times[stinger.phase] ??= ms;
    if (mayPictureChange(stinger, BEGAN_AT + ms)) times["cut"] ??= ms;
  }
  return times;
}

test.each<[string, ReturnType<typeof run>, object]>([
  [
    "all pages are ready, and the seek is quick",
    run("driver", [7, 8], {
      100: ready(7),
      300: ready(8),
      480: covers(7),
      500: covers(8),
      700: { kind: "pictureChanged" },
    }),
    { enter: 400, cut: 560, exiting: 1400, release: 1740 },
  ],
  [
    "a lap's number is seen, however quick the seek",
    run("lap", [7], { 100: ready(7), 1250: covers(7), 1500: { kind: "pictureChanged" } }),
    { enter: 200, cut: 1310, exiting: 2700, release: 4200 },
  ],
  [
    "a slow seek keeps the card up",
    run("live", [7], { 0: ready(7), 180: covers(7), 4000: { kind: "pictureChanged" } }),
    { enter: 100, cut: 240, exiting: 4000, release: 4440 },
  ],
  [
    "the new picture never comes",
    run("start", [7], { 0: ready(7), 180: covers(7) }),
    { enter: 100, cut: 240, exiting: 7100, release: 7540 },
  ],
  [
    "one of two pages says nothing",
    run("driver", [7, 8], { 100: ready(7), 1700: covers(7) }),
    { enter: 1600, cut: 1760, exiting: 8600, release: 8940 },
  ],
  [
    "one of two pages is closed, and the other shows it",
    run("driver", [7, 8], {
      100: ready(7),
      200: { kind: "pageGone", page: 8 },
      380: covers(7),
      900: { kind: "pictureChanged" },
    }),
    { enter: 300, cut: 440, exiting: 1300, release: 1640 },
  ],
  [
    "a busy page draws it late, and the old picture waits",
    run("cut", [7], { 0: ready(7), 600: covers(7), 900: { kind: "pictureChanged" } }),
    { enter: 100, cut: 660, exiting: 900, release: 1130 },
  ],
  [
    "a hidden source never draws it",
    run("cut", [7], { 0: ready(7), 1000: { kind: "pictureChanged" } }),
    { enter: 100, cut: 950, exiting: 1000, release: 1230 },
  ],
  ["no page is open", run("driver", [], {}), { cut: 0, release: 0 }],
  ["no page answers", run("driver", [7], {}), { cut: 1500, release: 1500 }],
  [
    "the only page lacks the picture",
    run("driver", [7], { 200: ready(7, { failed: true }) }),
    { cut: 200, release: 200 },
  ],
  [
    "an answer to an earlier card",
    run("driver", [7], { 200: ready(7, { id: 0 }) }),
    { cut: 1500, release: 1500 },
  ],
  [
    "it is dropped as it enters",
    run("lap", [7], { 0: ready(7), 600: { kind: "dropped" } }),
    { enter: 100, cut: 600, release: 600 },
  ],
])("%s", (_, times, expected) => {
  expect(times).toEqual(expected);
});
