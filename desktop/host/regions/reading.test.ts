import { expect, test } from "vitest";
import { REGIONS, type RegionItem, regionOf } from "../../../contract/regions";
import { inOrder } from "../configuration/changes";
import { readConfiguration } from "../configuration/shape";
import { airTimes } from "./air-times";
import { isNewsDue } from "./reading";
import { type Circumstances, REGIONS_AT_START } from "./regions";
import { SHOWINGS } from "./showings";
import { type RegionEvent, stepRegions } from "./steps";

const STEP_MS = 200;
const EVENING_MS = 90_000;

/** What closes a race, and the news of it. */
const ITEMS = ["raceresults", "podium", "racewinner", "livepoints", "penalty"] as const;
type Item = (typeof ITEMS)[number] | "last4laps";

const pageOf = (item: Item) => ({
  ...{ page: 1, target: "obs" as const },
  item: regionOf(item) === "top" ? ("information" as const) : item,
});

interface Cut {
  hidesPage?: true;
  /** Seconds. Whatever takes longer is none. */
  longestS?: number;
  event(item: Item, isOn: boolean): RegionEvent;
}
const CUTS: { readonly [what: string]: Cut } = {
  "a replay that its region shows": {
    event: (_, isOn) => ({ kind: "replay", regions: isOn ? REGIONS : [], isClipOn: false }),
  },
  "a highlight reel": {
    event: (_, isOn) => ({ kind: "replay", regions: isOn ? REGIONS : [], isClipOn: isOn }),
  },
  "another scene of the stream": {
    hidesPage: true,
    event: (item, isHidden) => ({ kind: "pageActivity", ...pageOf(item), active: false, isHidden }),
  },
  "a reload of its page": {
    hidesPage: true,
    longestS: 9,
    event: (item, isOn) => (isOn ? { kind: "pageClosed", page: 1 } : { kind: "pageOpened", ...pageOf(item) }),
  },
};

interface Course {
  cutAfterS: number;
  cutForS?: number;
  /** Each has a card or table of its own. */
  classes?: readonly string[];
}

function circumstancesOf(item: Item, classes: readonly string[] = [""]): Circumstances {
  const isSequence = regionOf(item) === "fullscreen";
  const [first, ...others] = classes.map((of, carClassId) => ({ of, carClassId }));
  return {
    config: inOrder(
      readConfiguration({
        [item]: {
          sessionFilter: { RACE: true },
          startAfter: isSequence ? "racewinner" : "",
          showDuration: 10,
        },
      }),
    ),
    showings: SHOWINGS,
    hasCars: true,
    isReplayBlank: true,
    replayed: new Map(),
    contentOf: () => ({ ready: first!, next: others }),
    session: { sessionNum: 1, sessionTime: 0, mode: "RACE", part: "closing", isOver: true },
  };
}

/** What viewers see each time, and for how many seconds, though something is in its way so long after it has come. */
function seen(
  item: Item,
  { event, hidesPage }: Cut,
  { cutAfterS, cutForS = 4, classes }: Course,
): { of: string; seconds: number }[] {
  const isSequence = regionOf(item) === "fullscreen";
  const circumstances = circumstancesOf(item, classes);
  const turns: { of: string; seconds: number }[] = [];
  let regions = REGIONS_AT_START;
  let nowMs = 0;
  let hasPage = true;
  let seenBefore: string | undefined;
  let cutAtMs: number | undefined;
  const happen = (news: RegionEvent) => {
    regions = stepRegions(regions, news, circumstances, nowMs);
  };
  happen({ kind: "pageOpened", ...pageOf(item) });
  if (!isSequence) happen({ kind: "show", items: [item], byHand: false });
  for (; nowMs < EVENING_MS; nowMs += STEP_MS) {
    const isCut = nowMs === cutAtMs;
    if (isCut || (cutAtMs && nowMs === cutAtMs + cutForS * 1000)) {
      hasPage = !(isCut && hidesPage);
      happen(event(item, isCut));
    }
    happen({ kind: "time" });
    if (hasPage && regions.showings.some(({ isPreparing }) => isPreparing))
      happen({ kind: "filmPrepared", item, page: 1, succeeded: true });
    const air = airTimes(regions, circumstances, () => hasPage, nowMs)[item as RegionItem];
    const isSeen = air?.isWaiting === false && air.targets.length > 0;
    const { of } = { of: "", ...regions.showings.find((showing) => showing.item === item)?.content };
    if (isSeen) {
      cutAtMs ??= nowMs + cutAfterS * 1000;
      if (of !== seenBefore) turns.push({ of, seconds: 0 });
      turns.at(-1)!.seconds += STEP_MS / 1000;
    }
    seenBefore = isSeen ? of : undefined;
  }
  return turns;
}

const isReadable = ({ seconds }: { seconds: number }) => seconds >= 1.99;

test.each(Object.entries(CUTS))(
  "what is cut before anybody could read it comes once more, and nothing flashes: %s",
  (_, cut) => {
    for (const item of ITEMS) {
      expect(seen(item, cut, { cutAfterS: 1 }).filter(isReadable), `${item}, cut at once`).toHaveLength(1);
      for (const cutAfterS of [3, 5, 14])
        expect(seen(item, cut, { cutAfterS }).every(isReadable), `${item}, cut after ${cutAfterS} s`).toBe(
          true,
        );
    }
  },
);

test.each<[string, Item, number]>([
  ["a name", "penalty", 2],
  ["rows of lap times", "last4laps", 10],
  ["rows of points", "livepoints", 10],
])("the director's replay waits until viewers have read %s", (_, item, seconds) => {
  const circumstances = circumstancesOf(item);
  const happen = (event: RegionEvent, nowMs: number) => {
    regions = stepRegions(regions, event, circumstances, nowMs);
  };
  let regions = REGIONS_AT_START;
  happen({ kind: "pageOpened", ...pageOf(item) }, 0);
  happen({ kind: "show", items: [item], byHand: false }, 0);
  let waitsUntilMs = 0;
  for (let nowMs = 0; nowMs < 20_000; nowMs += STEP_MS) {
    happen({ kind: "time" }, nowMs);
    if (isNewsDue(regions, circumstances)) waitsUntilMs = nowMs + STEP_MS;
  }
  // Some keep their place until they have left.
  expect(Math.floor(waitsUntilMs / 1000)).toBe(seconds);
});

test.each(Object.entries(CUTS))(
  "no class goes without its card or table, whatever is in the way: %s",
  (_, cut) => {
    const classes = ["Proto", "Sport", "GT"];
    for (const item of ["livepoints", "raceresults"] as const)
      for (const cutAfterS of [1, 5, 11, 23]) {
        // For longer than one of them lasts, if it can.
        const turns = seen(item, cut, { cutAfterS, cutForS: cut.longestS ?? 16, classes });
        const read = new Set(turns.filter(isReadable).map(({ of }) => of));
        expect([...read], `${item}, cut after ${cutAfterS} s`).toEqual(classes);
      }
  },
);

test("a notice that is set to stand for a second does so, once", () => {
  const circumstances = circumstancesOf("penalty");
  circumstances.config = inOrder(readConfiguration({ information: { items: { penalty: { duration: 1 } } } }));
  const happen = (event: RegionEvent, nowMs: number) => {
    regions = stepRegions(regions, event, circumstances, nowMs);
  };
  let regions = REGIONS_AT_START;
  happen({ kind: "pageOpened", ...pageOf("penalty") }, 0);
  happen({ kind: "show", items: ["penalty"], byHand: false }, 0);
  const stands: number[] = [];
  for (let nowMs = 0; nowMs < 5000; nowMs += STEP_MS) {
    happen({ kind: "time" }, nowMs);
    if (regions.showings.length > 0) stands.push(nowMs);
  }
  // With its exit.
  expect([stands[0], stands.at(-1)]).toEqual([0, 1400]);
});
