import { describe, expect, test } from "vitest";
import type { Configuration } from "../../../contract/configuration";
import { REGION_ITEMS, REGIONS, type Region, type Target } from "../../../contract/regions";
import {
  type Circumstances,
  REGIONS_AT_START,
  type RegionEvent,
  regionState,
  showNow,
  stepRegions,
} from "./regions";
import type { Graphics } from "./showings";

const SECOND = 1000;

// Later graphics included: the rules for sequences hold before the first of them is built.
const graphics: Graphics = {
  standings: { wantsRegion: "always", showMs: () => 10 * SECOND },
  laptiming: { wantsRegion: "active", showMs: () => 6 * SECOND },
  nametag: { wantsRegion: "active", showMs: () => 6 * SECOND },
  racewinner: { wantsRegion: "show", showMs: () => 15 * SECOND },
  intro: { wantsRegion: "show", showMs: () => 40 * SECOND },
  podium: { wantsRegion: "show", showMs: () => 54 * SECOND },
};

type Change = (config: Configuration) => void;

function house(...changes: Change[]): Circumstances {
  const outputs = (region: Region) =>
    Object.fromEntries(REGION_ITEMS[region].map((item) => [item, { game: true, obs: true }]));
  const sequence = {
    enabled: true,
    autoStartSession: false,
    blockOthers: true,
    startAfter: "",
    sessionFilter: {},
  };
  const items = REGIONS.flatMap((region) => REGION_ITEMS[region] as readonly string[]);
  const config = {
    ...Object.fromEntries(items.map((item) => [item, { ...sequence }])),
    information: { items: Object.fromEntries(REGION_ITEMS.top.map((kind) => [kind, { enabled: true }])) },
    regions: Object.fromEntries(REGIONS.map((region) => [region, { items: outputs(region) }])),
    layout: Object.fromEntries(REGIONS.map((region) => [region, { order: [], fixed: {} }])),
  } as unknown as Configuration;
  for (const change of changes) change(config);
  return { config, graphics, hasCars: true, isReplayBlank: false };
}

/** Plays events at their seconds, then says what each region lists at the asked second. */
function play(circumstances: Circumstances, events: [second: number, event: RegionEvent | string][]) {
  let regions = REGIONS_AT_START;
  const step = (second: number, event: RegionEvent) => {
    regions = stepRegions(regions, event, circumstances, second * SECOND).regions;
  };
  for (const [second, event] of events) {
    // The host's clock ticks between events; a showing must end by itself.
    step(second, { kind: "time" });
    if (typeof event === "string") regions = showNow(regions, event, circumstances, second * SECOND).regions;
    else step(second, event);
  }
  return (region: Region, second: number, target: Target = "obs") => {
    step(second, { kind: "time" });
    const { status, visible, manual } = regionState(regions, target, circumstances, second * SECOND).regions[
      region
    ];
    return [status, ...visible.map((item) => (manual.includes(item) ? `${item} by hand` : item))].join(" ");
  };
}

const says = (item: "laptiming" | "nametag", active: boolean, target: Target = "obs"): RegionEvent => ({
  kind: "pageActivity",
  page: (item === "nametag" ? 1 : 2) + (target === "game" ? 10 : 0),
  item,
  target,
  active,
});

const tagFirst: Change = (config) => {
  config.layout.bottom.order = ["nametag", "gone", "laptiming"];
};
const pinBoth: Change = (config) => {
  config.layout.bottom.fixed = { nametag: true, laptiming: true };
};
const tagOffInStream: Change = (config) => {
  config.regions.bottom.items.nametag = { game: true, obs: false };
};

describe("two graphics want the bottom of the picture", () => {
  test.each<[string, Change[], [number, RegionEvent | string][], [number, string][]]>([
    ["nobody wants it", [], [], [[0, "open"]]],
    [
      "lap cards that load with nothing to show cover nobody",
      [],
      [
        [1, says("nametag", true)],
        [2, says("laptiming", false)],
      ],
      [[2, "open nametag"]],
    ],
    [
      "the first in order takes over at once, or its entry would pass unseen",
      [],
      [
        [1, says("nametag", true)],
        [2, says("laptiming", true)],
      ],
      [[2, "open laptiming"]],
    ],
    [
      "the operator's order decides; a graphic that is gone does not count",
      [tagFirst],
      [
        [1, says("laptiming", true)],
        [2, says("nametag", true)],
      ],
      [[2, "open nametag"]],
    ],
    [
      "pinned graphics stay together",
      [pinBoth],
      [
        [1, says("nametag", true)],
        [2, says("laptiming", true)],
      ],
      [[2, "open laptiming nametag"]],
    ],
    [
      "the tag does not flash up between two lap cards",
      [],
      [
        [1, says("nametag", true)],
        [2, says("laptiming", true)],
        [9, says("laptiming", false)],
        [9.6, says("laptiming", true)],
      ],
      [
        [9.6, "open laptiming"],
        [12, "open laptiming"],
      ],
    ],
    [
      "the tag returns when the last lap card has been gone for a moment",
      [],
      [
        [1, says("nametag", true)],
        [2, says("laptiming", true)],
        [9, says("laptiming", false)],
      ],
      [
        [9.9, "open laptiming"],
        [10.1, "open nametag"],
      ],
    ],
    [
      "a page that reloads keeps its graphic's place",
      [],
      [
        [1, says("laptiming", true)],
        [2, says("nametag", true)],
        [3, { kind: "pageClosed", page: 2 }],
      ],
      [
        [3.5, "open laptiming"],
        [4.5, "open nametag"],
      ],
    ],
    ["switched off for the stream", [tagOffInStream], [[1, says("nametag", true)]], [[1, "open"]]],
    [
      "called up by hand it has the region to itself, for its own time",
      [pinBoth],
      [
        [1, says("laptiming", true)],
        [2, "nametag"],
      ],
      [
        [2, "open nametag by hand"],
        [7.9, "open nametag by hand"],
        [8, "open laptiming"],
      ],
    ],
    [
      "the graphic called up last wins",
      [],
      [
        [2, "nametag"],
        [3, "laptiming"],
      ],
      [
        [3, "open laptiming by hand"],
        [9, "open"],
      ],
    ],
  ])("%s", (_, changes, events, expected) => {
    const shown = play(house(...changes), events);
    for (const [second, region] of expected)
      expect([second, shown("bottom", second)]).toEqual([second, region]);
  });

  test.each<[string, Change[], boolean]>([
    ["it waits behind the first in order", [], true],
    ["it takes the region where it comes first", [tagFirst], false],
    ["it joins them where both are pinned", [pinBoth], false],
  ])("lap cards show when the tag is about to come: %s", (_, changes, isCovered) => {
    const circumstances = house(...changes);
    const { regions } = stepRegions(REGIONS_AT_START, says("laptiming", true), circumstances, 0);
    const { visible, covered } = regionState(regions, "obs", circumstances, 0).regions.bottom;
    expect({ visible, covered }).toEqual({ visible: ["laptiming"], covered: isCovered ? ["nametag"] : [] });
  });

  test.each<[string, [number, RegionEvent | string][], string]>([
    [
      "it was there before the lap cards",
      [
        [1, says("nametag", true)],
        [2, says("laptiming", true)],
      ],
      "open laptiming nametag",
    ],
    [
      "not when the operator has just put the lap cards first",
      [
        [1, says("laptiming", true)],
        [2, says("nametag", true)],
      ],
      "open laptiming",
    ],
    [
      "not when the lap cards were called up by hand",
      [
        [1, says("nametag", true)],
        [2, "laptiming"],
      ],
      "open laptiming by hand",
    ],
  ])("a tag with room above the lap cards finishes its showing: %s", (_, events, expected) => {
    const nametag = { ...graphics.nametag!, finishesAbove: ["laptiming" as const] };
    const shown = play({ ...house(), graphics: { ...graphics, nametag } }, events);
    expect(shown("bottom", 3)).toBe(expected);
  });

  test("each target is decided by its own pages and switches", () => {
    const shown = play(house(tagOffInStream), [
      [1, says("nametag", true, "game")],
      [1, says("laptiming", true, "obs")],
    ]);
    expect([shown("bottom", 1, "game"), shown("bottom", 1, "obs")]).toEqual([
      "open nametag",
      "open laptiming",
    ]);
  });
});

describe("sequences that take the whole picture", () => {
  const introWithRace: Change = (config) => {
    config.intro.autoStartSession = true;
    config.intro.sessionFilter.RACE = true;
  };
  const podiumAfter =
    (item: string): Change =>
    (config) => {
      Object.assign(config.podium, {
        autoStartSession: true,
        startAfter: item,
        sessionFilter: { RACE: true },
      });
    };
  const race: RegionEvent = { kind: "sessionBegan", mode: "RACE" };

  test.each<[string, Change[], [number, RegionEvent | string][], [number, Region, string][]]>([
    [
      "the tower waits behind the intro",
      [introWithRace],
      [[1, race]],
      [
        [1, "fullscreen", "open intro"],
        [1, "left", "blocked-by-intro"],
        [41, "left", "open standings"],
      ],
    ],
    [
      "once a session",
      [introWithRace],
      [
        [1, race],
        [50, { kind: "time" }],
      ],
      [[51, "fullscreen", "open"]],
    ],
    [
      "not in a session that is not ticked",
      [introWithRace],
      [[1, { kind: "sessionBegan", mode: "PRACTICE" }]],
      [[1, "fullscreen", "open"]],
    ],
    [
      "the tower may stay beside it",
      [
        introWithRace,
        (config) => {
          config.intro.blockOthers = false;
        },
      ],
      [[1, race]],
      [[1, "left", "open standings"]],
    ],
    [
      "one follows the other",
      [introWithRace, podiumAfter("intro")],
      [[1, race]],
      [
        [1, "fullscreen", "open intro"],
        [41, "fullscreen", "open podium"],
        [95, "fullscreen", "open"],
      ],
    ],
    [
      "a predecessor that is always there, or never comes, is not waited for",
      [podiumAfter("standings")],
      [[1, race]],
      [[1, "fullscreen", "open podium"]],
    ],
    [
      "a graphic called up meanwhile comes when the sequence is over",
      [],
      [
        [1, "intro"],
        [2, "nametag"],
      ],
      [
        [2, "bottom", "blocked-by-intro"],
        [41, "bottom", "open nametag by hand"],
      ],
    ],
  ])("%s", (_, changes, events, expected) => {
    const shown = play(house(...changes), events);
    for (const [second, region, status] of expected) {
      expect([second, region, shown(region, second)]).toEqual([second, region, status]);
    }
  });

  test("follows another graphic's showing without being set to start by itself", () => {
    const after: Change = (config) => {
      config.podium.startAfter = "racewinner";
    };
    const shown = play(house(after), [[1, { kind: "show", item: "racewinner", byHand: false }]]);
    expect([shown("right", 1), shown("fullscreen", 1)]).toEqual(["open racewinner", "open"]);
    expect(shown("fullscreen", 16)).toBe("open podium");
  });
});

describe("asking for a graphic", () => {
  const switchedOff: Change = (config) => {
    config.regions.bottom.items.nametag = { game: false, obs: false };
  };
  test.each<[string, Circumstances, string, object]>([
    ["comes at once", house(), "nametag", { ok: true, queued: false }],
    ["not built yet", house(), "corner", { ok: false, code: "show.notAvailable" }],
    ["no graphic at all", house(), "constructor", { ok: false, code: "show.notAvailable" }],
    ["off in both outputs", house(switchedOff), "nametag", { ok: false, code: "show.switchedOff" }],
    ["no session yet", { ...house(), hasCars: false }, "nametag", { ok: false, code: "show.nothingToShow" }],
  ])("%s", (_, circumstances, item, answer) => {
    const step = showNow(REGIONS_AT_START, item, circumstances, 0);
    expect(step.answer).toEqual(answer);
    if (!step.answer.ok) expect(step.regions).toBe(REGIONS_AT_START);
  });

  test("during a sequence it is queued", () => {
    const circumstances = house();
    const { regions } = showNow(REGIONS_AT_START, "intro", circumstances, 0);
    expect(showNow(regions, "nametag", circumstances, 5 * SECOND).answer).toEqual({ ok: true, queued: true });
  });
});

test("a region that follows the replay is empty where the host saw nothing; the others go on", () => {
  const shown = play({ ...house(), isReplayBlank: true }, [
    [1, { kind: "playbackMode", region: "left", on: true }],
    [1, says("nametag", true)],
  ]);
  expect([shown("left", 2), shown("bottom", 2)]).toEqual(["open", "open nametag"]);
});

test("a graphic that is always there waits for cars", () => {
  expect(play(house(), [])("left", 1)).toBe("open standings");
  expect(play({ ...house(), hasCars: false }, [])("left", 1)).toBe("open");
});
