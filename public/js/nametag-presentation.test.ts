import { expect, test } from "vitest";
import type { ReplayedClip } from "../../contract/feed";
import type { Driver } from "./common/drivers";
import {
  captureNameTagPresentation,
  highlightPairCars,
  highlightWindowPresentation,
  NAMETAG_ENTER_PHASE_MS,
  nameTagPlaybackCheckpointKey,
  nameTagPlaybackNeedsFrame,
  nameTagPlaybackVisual,
  normalizeNameTagPresentation,
  shouldStartNameTagHide,
  shownPresentation,
  tagMoment,
} from "./nametag-presentation";

/** "showing 1200" for short. */
const brief = (shown: { phase: string; elapsedMs: number } | null) =>
  shown && `${shown.phase} ${Math.round(shown.elapsedMs)}`;

test.each<[string, unknown, unknown]>([
  ["an exit", { phase: "hiding", elapsedMs: 200, carIdx: 3 }, [3, "hiding", false, 200]],
  ["an exit that is over", { phase: "hiding", elapsedMs: 400, carIdx: 3 }, [3, "hidden", false, 0]],
  ["only that it shows", { visible: true }, [-1, "showing", true, 0]],
  ["an unknown phase", { phase: "entering", visible: false, elapsedMs: 50 }, [-1, "hidden", false, 0]],
  ["no record", "showing", undefined],
])("a stored state is read: %s", (_, stored, expected) => {
  const shown = normalizeNameTagPresentation(stored);
  expect(shown && [shown.carIdx, shown.phase, shown.visible, shown.elapsedMs]).toEqual(expected ?? null);
});

test("what the card shows comes back as it was stored", () => {
  const content = { cards: [{ driver: { carIdx: 4 } as Driver, position: 2 }] };
  const there = { content, elapsedMs: 1500, leavingMs: null };
  const leaving = { content, elapsedMs: NAMETAG_ENTER_PHASE_MS + 200, leavingMs: 200 };
  expect([there, leaving, null].map((moment) => brief(shownPresentation(moment)))).toEqual([
    "showing 1500",
    "hiding 200",
    "hidden 0",
  ]);
  expect(shownPresentation(null, 4)).toMatchObject({ carIdx: 4, phase: "hidden" });
  // The camera has left him.
  expect(shownPresentation(leaving)).toMatchObject({ carIdx: -1, phase: "hiding" });
  for (const moment of [there, leaving])
    expect(tagMoment(content, shownPresentation(moment))).toEqual(moment);
});

const pair = { cars: [3, 8], startTime: 200 };
test.each<[string, ReplayedClip, number, string | null]>([
  ["before its window", { window: [100, 106] }, 99, "hidden 0"],
  ["within", { window: [100, 106] }, 103, "showing 3000"],
  ["leaving", { window: [100, 106] }, 106.2, "hiding 200"],
  ["gone, whatever fractions make of the time", { window: [100, 106] }, 106.35, "hidden 0"],
  ["up since the clip before", { ...pair, continuesFrom: true }, 200, "showing 10000"],
  ["which ends here", { ...pair, continuesFrom: true }, 206.1, "hiding 100"],
  ["staying for the next clip", { ...pair, continuesFrom: true, continuesInto: true }, 290, "showing 100000"],
  ["a clip that leaves it to the camera", { startTime: 200 }, 204, null],
])("a highlight clip places the card: %s", (_, clip, time, expected) => {
  expect(brief(highlightWindowPresentation(clip, time, 3))).toBe(expected);
});

test("an overtake has two different cars", () => {
  const lists = [[3, 8], [3, 3], [3], [3, "x"], [3, null], undefined];
  const pairs = lists.map((cars) => highlightPairCars({ cars } as ReplayedClip));
  expect(pairs).toEqual([[3, 8], null, null, null, null, null]);
});

test("a card is noted by when it came, and a replay from outside draws it from there", () => {
  const notes: Parameters<typeof captureNameTagPresentation>[] = [
    [{ carIdx: 4, phase: "showing", shownAt: 1000 }, 2500],
    [{ carIdx: 4, phase: "hiding", hiddenAt: 1000 }, 1200],
    [{ carIdx: 4, phase: "hiding", hiddenAt: 1000 }, 1400],
    [{ carIdx: 4, phase: "entering" }, 1400],
  ];
  expect(notes.map((note) => brief(captureNameTagPresentation(...note)))).toEqual([
    "showing 1500",
    "hiding 200",
    "hidden 0",
    "hidden 0",
  ]);

  const LIVE = { paused: false, speed: 1 };
  const showing = { carIdx: 4, phase: "showing", elapsedMs: 900 };
  const visual = nameTagPlaybackVisual(showing, LIVE, 40);
  expect(visual).toMatchObject({ elapsedMs: 940, showOffsetMs: 940, clockElapsedMs: 40 });
  expect([LIVE, { paused: true, speed: 1 }].map((clock) => nameTagPlaybackNeedsFrame(visual, clock))).toEqual(
    [true, false],
  );
  const late = nameTagPlaybackVisual(showing, { paused: false, speed: 2 }, 400);
  expect([late?.elapsedMs, nameTagPlaybackNeedsFrame(late, LIVE)]).toEqual([1400, false]);
  const hiding = { carIdx: 4, phase: "hiding", elapsedMs: 300 };
  expect(nameTagPlaybackVisual(hiding, LIVE, 100)).toMatchObject({ phase: "hidden", elapsedMs: 0 });

  expect(nameTagPlaybackCheckpointKey(showing, { sessionNum: 2, sessionTime: 50 })).toBe(
    '[2,50,4,"showing",900]',
  );
  const hides = [["showing"], ["hiding", true], ["hidden"], ["hidden", true]] as [string, boolean?][];
  expect(hides.map((now) => shouldStartNameTagHide(...now))).toEqual([true, false, false, true]);
});
