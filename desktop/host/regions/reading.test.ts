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
    event: (item, isOn) => (isOn ? { kind: "pageClosed", page: 1 } : { kind: "pageOpened", ...pageOf(item) }),
  },
};
const CUTS_FOR_S = 4;

function circumstancesOf(item: Item): Circumstances {
  const isSequence = regionOf(item) === "fullscreen";
  return {
    config: inOrder(
      readConfiguration({
        [item]: { sessionFilter: { RACE: true }, startAfter: isSequence ? "racewinner" : "" },
      }),
    ),
    showings: SHOWINGS,
    hasCars: true,
    isReplayBlank: true,
    replayed: new Map(),
    contentOf: () => ({ ready: {} }),
    session: { sessionNum: 1, sessionTime: 0, mode: "RACE", part: "closing", isOver: true },
  };
}

/** How long viewers see it each time, in seconds, though something is in its way so long after it has come. */
function seen(item: Item, { event, hidesPage }: Cut, cutAfterS: number): number[] {
  const isSequence = regionOf(item) === "fullscreen";
  const circumstances = circumstancesOf(item);
  const turns: number[] = [];
  let regions = REGIONS_AT_START;
  let nowMs = 0;
  let hasPage = true;
  let wasSeen = false;
  let cutAtMs: number | undefined;
  const happen = (news: RegionEvent) => {
    regions = stepRegions(regions, news, circumstances, nowMs);
  };
  happen({ kind: "pageOpened", ...pageOf(item) });
  if (!isSequence) happen({ kind: "show", items: [item], byHand: false });
  for (; nowMs < EVENING_MS; nowMs += STEP_MS) {
    const isCut = nowMs === cutAtMs;
    if (isCut || (cutAtMs && nowMs === cutAtMs + CUTS_FOR_S * 1000)) {
      hasPage = !(isCut && hidesPage);
      happen(event(item, isCut));
    }
    happen({ kind: "time" });
    if (hasPage && regions.showings.some(({ isPreparing }) => isPreparing))
      happen({ kind: "filmPrepared", item, page: 1, succeeded: true });
    const air = airTimes(regions, circumstances, () => hasPage, nowMs)[item as RegionItem];
    const isSeen = air?.isWaiting === false && air.targets.length > 0;
    if (isSeen) {
      cutAtMs ??= nowMs + cutAfterS * 1000;
      turns.push((wasSeen ? turns.pop()! : 0) + STEP_MS / 1000);
    }
    wasSeen = isSeen;
  }
  return turns;
}

test.each(Object.entries(CUTS))(
  "what is cut before anybody could read it comes once more, and nothing flashes: %s",
  (_, cut) => {
    const isReadable = (seconds: number) => seconds >= 2;
    for (const item of ITEMS) {
      expect(seen(item, cut, 1).filter(isReadable), `${item}, cut at once`).toHaveLength(1);
      for (const afterS of [3, 5, 14])
        expect(seen(item, cut, afterS).every(isReadable), `${item}, cut after ${afterS} s`).toBe(true);
    }
  },
);

test.each<[string, Item, number]>([
  ["a name", "penalty", 2],
  ["rows of lap times", "last4laps", 8],
  ["rows of points", "livepoints", 12],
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
