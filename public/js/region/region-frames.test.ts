import { expect, test } from "vitest";
import { heightOf } from "../../../contract/graphics";
import type { RegionItem } from "../../../contract/regions";
import { type GraphicFrame, type Room, setApart } from "./region-frames";

const frameOf = (item: RegionItem) => {
  const element = { style: {}, animate() {} };
  return { item, height: heightOf(item), inset: 0, hasPlace: false, element } as unknown as GraphicFrame;
};

test.each<[string, Room, RegionItem[][], string]>([
  [
    "a notice takes the place of one that has left",
    { edge: "top", height: 200 },
    [["penalty"], ["penalty", "offTrack"], ["offTrack"], ["offTrack", "lapsToGo"]],
    "offTrack 66px, lapsToGo 0px",
  ],
  [
    "in the middle they stand on both sides of the first one",
    { edge: "center", height: 200 },
    [["penalty"], ["penalty", "offTrack", "lapsToGo"]],
    "penalty 0px, offTrack 66px, lapsToGo -66px",
  ],
  [
    "others close up for a card that no gap is large enough for",
    { edge: "bottom", height: 610 },
    [["corner"], ["corner", "racewinner"], ["racewinner"], ["racewinner", "pitstop"]],
    "racewinner 0px, pitstop -262px",
  ],
  [
    "the name tag stands above all cards, and makes room for the first row itself",
    { edge: "bottom", height: 532 },
    [["nametag"], ["nametag", "livepoints", "laptiming"]],
    "livepoints 0px, laptiming -193px, nametag -193px",
  ],
])("%s", (_, room, moments, places) => {
  const frames = [...new Set(moments.flat())].map(frameOf);
  for (const listed of moments) {
    setApart(frames, listed, { ...room, edge: "top" });
    // The operator aligns the region to another edge.
    setApart(frames, listed, room);
  }
  const shown = frames.filter(({ hasPlace }) => hasPlace);
  const placeOf = (item: string) => shown.find((frame) => frame.item === item)!.element.style.top;
  const expected = places.split(", ").map((place) => place.split(" ")[0]!);
  expect(expected.map((item) => `${item} ${placeOf(item)}`).join(", ")).toBe(places);
  expect(shown.length).toBe(expected.length);
});
