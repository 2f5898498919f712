import { expect, test } from "vitest";
import { regionShowing } from "./region-visibility";

test.each<[string, unknown, string, object | undefined]>([
  ["listed", { status: "open", visible: ["nametag"] }, "nametag", { visible: true }],
  [
    "another one has the region",
    { visible: ["nametag"], covered: ["laptiming"] },
    "laptiming",
    { visible: false, covered: true },
  ],
  [
    "it may take the region from the other one",
    { visible: ["laptiming"], covered: [] },
    "nametag",
    { visible: false, covered: false },
  ],
  [
    "called up by hand",
    { visible: ["corner"], manual: ["corner"] },
    "corner",
    { visible: true, manual: true },
  ],
  [
    "called up but not listed",
    { visible: [], manual: ["corner"] },
    "corner",
    { visible: false, manual: false },
  ],
  [
    "a sequence outranks the operator's choice",
    { status: "blocked-by-raceresults", visible: ["corner"], manual: ["corner"] },
    "corner",
    { blocked: true, visible: false, manual: false },
  ],
  ["switched off", { visible: ["corner"], enabled: { corner: false } }, "corner", { visible: false }],
  ["pit cards leave by themselves after their list is empty", { visible: [] }, "pitstop", { visible: true }],
  ["blocked pit cards go at once", { status: "blocked-by-intro" }, "pitstop", { visible: false }],
  ["a list of the wrong kind is empty", { visible: "corner" }, "corner", { visible: false }],
  ["no status, no verdict", undefined, "corner", undefined],
])("a region shows its item: %s", (_, status, item, showing) => {
  if (showing) expect(regionShowing(status, item)).toMatchObject(showing);
  else expect(regionShowing(status, item)).toBeUndefined();
});
