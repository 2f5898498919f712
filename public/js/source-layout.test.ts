import { expect, test } from "vitest";
import { type SourceLayout, type SourceRect, shareOfCanvas, sourceRect } from "./source-layout";

const fullHd = { width: 1920, height: 1080 };

test.each<[string, SourceLayout, Partial<SourceRect>]>([
  [
    "too small a source shrinks the content",
    { ...fullHd, sourceWidth: 960, sourceHeight: 540 },
    { scale: 0.5, renderedWidth: 960, renderedHeight: 540, left: 0, top: 0 },
  ],
  [
    "the free side goes where the alignment says",
    { ...fullHd, sourceWidth: 2000, sourceHeight: 540, alignX: 0.5 },
    { scale: 0.5, left: 520 },
  ],
  [
    "a large source does not enlarge it",
    { ...fullHd, sourceWidth: 3840, sourceHeight: 2160, alignX: 1, alignY: 7 },
    { scale: 1, left: 1920, top: 1080 },
  ],
  [
    "only the content has to fit",
    { ...fullHd, contentWidth: 480, sourceWidth: 480, sourceHeight: 1080 },
    { scale: 1, renderedWidth: 1920 },
  ],
  [
    "nonsense is drawn as if nothing was said",
    { ...fullHd, sourceWidth: Number.NaN, sourceHeight: 0, scale: Number.POSITIVE_INFINITY, alignX: -1 },
    { scale: 1 / 1920, left: 0 },
  ],
  [
    "a scale below nothing shows nothing",
    { ...fullHd, sourceWidth: 1920, sourceHeight: 1080, scale: -2 },
    { scale: 0 },
  ],
])("%s", (_, layout, rect) => {
  expect(sourceRect(layout)).toMatchObject(rect);
});

const bottom = { width: 960, height: 220 };
const map = { width: 480, height: 450 };
test.each<[string, typeof bottom, [width: number, height: number], number]>([
  ["720p", bottom, [1280, 720], 2 / 3],
  ["1080p", bottom, [1920, 1080], 1],
  ["4K", map, [3840, 2160], 2],
  ["an upright canvas", map, [1080, 1920], 1],
  ["a source as wide and high as the region", bottom, [960, 220], 1],
  ["the same with some air around it", map, [500, 500], 1],
  ["a strip across the canvas", bottom, [1920, 220], 1],
])("a region's share of the picture: %s", (_, region, [sourceWidth, sourceHeight], share) => {
  expect(shareOfCanvas({ ...region, sourceWidth, sourceHeight })).toBeCloseTo(share);
});
